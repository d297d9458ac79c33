import type { PermissionKind, PermissionStatus } from '../../shared/records/tools';

/** The system's permissions, and the consent that the core itself asks for. */
export interface PermissionServices {
  permissionStatus(): Promise<PermissionStatus>;
  promptAccessibility(): boolean;
  openPermissionSettings(kind: PermissionKind): Promise<void>;
  requestPermission(kind: PermissionKind): Promise<void>;
  /** An answer that nobody waits for is ignored. */
  answerApproval(id: string, approved: boolean): void;
}

export function standInPermissions(platform: NodeJS.Platform): PermissionServices {
  // Other systems have no such permissions, so nothing is missing there.
  const needsPermissions = platform === 'darwin' || platform === 'win32';
  return {
    permissionStatus: async () => ({
      platform,
      accessibility: !needsPermissions,
      screen: needsPermissions ? 'unknown' : 'n/a',
      input_driver_available: false,
      input_driver_error: 'Mouse and keyboard control is not available yet.',
    }),
    promptAccessibility: () => !needsPermissions,
    openPermissionSettings: async () => {},
    requestPermission: async () => {},
    answerApproval: () => {},
  };
}
