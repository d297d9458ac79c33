import type { PermissionKind, PermissionStatus } from '../../../shared/records/tools';

/** A process that may run with more rights than we have. */
export interface ElevationTarget {
  readonly pid: number;
  /** Its name, for the user. */
  readonly app: string;
}

/** `restricted` when asking the user can't bring it. */
export type PermissionState = 'present' | 'missing' | 'restricted';

/** Why a tool does without: nobody could be asked, somebody was, or asking is no use. */
export type Refusal = 'missing' | 'declined' | 'restricted';

/** What one operating system guards, and how it talks about it. */
export interface PermissionSystem {
  readonly pollMs: number;
  /** What a tool says that was stopped while it waited. */
  readonly stoppedText: string;
  permissionState(kind: PermissionKind, target?: ElevationTarget): Promise<PermissionState>;
  /** Has the system put its own question to the user, where it has one. False while the answer is no. */
  prompt(kind: PermissionKind): Promise<boolean>;
  openSettings(kind: PermissionKind): Promise<void>;
  status(): Promise<Omit<PermissionStatus, 'platform' | 'input_driver_available' | 'input_driver_error'>>;
  permissionHint(kind: PermissionKind, refusal: Refusal, target?: ElevationTarget): string;
  permissionRequestDetail(kind: PermissionKind, target?: ElevationTarget): string;
}
