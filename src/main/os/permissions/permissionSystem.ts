import type { PermissionKind, PermissionStatus } from '../../../shared/records/tools';

/** A process that may have more rights than ours. */
export interface ElevationTarget {
  readonly pid: number;
  /** Name of the process, as shown to the user. */
  readonly app: string;
}

/** `restricted` means that the user can't grant the permission. */
export type PermissionState = 'present' | 'missing' | 'restricted';

/** Reason why a permission is missing: the user could not be asked, has declined, or can't grant it. */
export type Refusal = 'missing' | 'declined' | 'restricted';

/** The permissions of one operating system, and the texts about them. */
export interface PermissionSystem {
  readonly pollMs: number;
  /** Error message of a tool that was stopped while it waited. */
  readonly stoppedText: string;
  permissionState(kind: PermissionKind, target?: ElevationTarget): Promise<PermissionState>;
  /**
   * Lets the system ask the user, if it has such a question. Returns false if the permission isn't granted.
   */
  prompt(kind: PermissionKind): Promise<boolean>;
  openSettings(kind: PermissionKind): Promise<void>;
  status(): Promise<Omit<PermissionStatus, 'platform' | 'input_driver_available' | 'input_driver_error'>>;
  permissionHint(kind: PermissionKind, refusal: Refusal, target?: ElevationTarget): string;
  permissionRequestDetail(kind: PermissionKind, target?: ElevationTarget): string;
}
