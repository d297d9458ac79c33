import type { NativeStatus } from '../../shared/records/app';
import type { PermissionKind, PermissionStatus } from '../../shared/records/tools';

/** The system's permissions, and the consent that the core itself asks for. */
export interface PermissionServices {
  nativeModuleStatus(): Promise<NativeStatus>;
  permissionStatus(): Promise<PermissionStatus>;
  promptAccessibility(): boolean;
  openPermissionSettings(kind: PermissionKind): Promise<void>;
  requestPermission(kind: PermissionKind): Promise<void>;
  /** An answer that nobody waits for is ignored. */
  answerApproval(id: string, approved: boolean): void;
}

const NO_INPUT_DRIVER = 'Mouse and keyboard control is not available yet.';

export function standInPermissions(platform: NodeJS.Platform): PermissionServices {
  // Other systems have no such permissions, so nothing is missing there.
  const needsPermissions = platform === 'darwin' || platform === 'win32';
  return {
    nativeModuleStatus: async () => ({
      input_driver: { available: false, error: NO_INPUT_DRIVER },
      pty: { available: false, error: 'Terminals are not available yet.' },
    }),
    permissionStatus: async () => ({
      platform,
      accessibility: !needsPermissions,
      screen: needsPermissions ? 'unknown' : 'n/a',
      input_driver_available: false,
      input_driver_error: NO_INPUT_DRIVER,
    }),
    promptAccessibility: () => !needsPermissions,
    openPermissionSettings: async () => {},
    requestPermission: async () => {},
    answerApproval: () => {},
  };
}
