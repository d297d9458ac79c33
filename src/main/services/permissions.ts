import type { PermissionKind, PermissionStatus } from '../../shared/records/tools';

/** The system's permissions, and the consent that the core itself asks for. */
export interface PermissionServices {
  permissionStatus(): Promise<PermissionStatus>;
  /** Has the system ask the user; whether the app may control others now. */
  promptAccessibility(): Promise<boolean>;
  openPermissionSettings(kind: PermissionKind): Promise<void>;
  requestPermission(kind: PermissionKind): Promise<void>;
  /** An answer that nobody waits for is ignored. */
  answerApproval(id: string, approved: boolean): void;
}
