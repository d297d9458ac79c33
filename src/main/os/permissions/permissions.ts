import type { PermissionKind, PermissionStatus } from '../../../shared/records/tools';
import { loadInputModule } from '../nativeModules';
import type { RunProcess } from '../process';
import { createApprovals } from './approvals';
import { createMacAccess } from './macAccess';
import { macPermissions } from './macPermissions';
import { createPermissionGuard } from './permissionGuard';
import type { ElevationTarget, PermissionSystem } from './permissionSystem';
import { type WindowsWitness, windowsPermissions } from './windowsPermissions';

export interface PermissionNeeds {
  readonly accessibility?: boolean;
  readonly screen?: boolean;
  /** App to be controlled, which may run as administrator on Windows. */
  readonly elevation?: ElevationTarget;
}

/** Manages the permissions of the operating system, and questions that the core asks the user. */
export interface Permissions {
  permissionStatus(): Promise<PermissionStatus>;
  /** Lets the system ask the user. Returns whether the app may control other apps. */
  promptAccessibility(): Promise<boolean>;
  openPermissionSettings(kind: PermissionKind): Promise<void>;
  requestPermission(kind: PermissionKind): Promise<void>;
  /** Passes on the user's answer. It is ignored if the question has already been settled. */
  answerApproval(id: string, approved: boolean): void;
  /**
   * Resolves when all required permissions are granted. Asks the user in the window of the current tool call,
   * and throws a `ToolError` if a permission is still missing.
   */
  ensurePermissions(needs: PermissionNeeds): Promise<void>;
  /** Cancels the waits of one run, or of all runs if no run id is given. */
  cancelPermissionWaits(runId?: string): void;
}

export interface PermissionFacts {
  readonly platform: NodeJS.Platform;
  readonly runProcess: RunProcess;
  readonly helper: WindowsWitness;
  readonly openAddress: (address: string) => Promise<void>;
}

function systemOf({ platform, runProcess, helper, openAddress }: PermissionFacts): PermissionSystem | null {
  if (platform === 'darwin') return macPermissions(createMacAccess(runProcess), openAddress);
  if (platform === 'win32') return windowsPermissions(helper, openAddress);
  return null;
}

export function createPermissions(facts: PermissionFacts): Permissions {
  const approvals = createApprovals();
  const system = systemOf(facts);
  const guard = system && createPermissionGuard(system, approvals);
  return {
    answerApproval: approvals.answerApproval,
    promptAccessibility: async () => (await system?.prompt('accessibility')) ?? true,
    openPermissionSettings: async (kind) => system?.openSettings(kind),
    requestPermission: async (kind) => guard?.requestPermission(kind),
    cancelPermissionWaits: (runId) => guard?.cancelPermissionWaits(runId),

    async permissionStatus() {
      const input = await loadInputModule();
      return {
        platform: facts.platform,
        ...(system
          ? { helper: facts.helper.helperExecutable() !== null, ...(await system.status()) }
          : { accessibility: true, screen: 'n/a' }),
        input_driver_available: input.ok,
        input_driver_error: input.ok ? null : input.error,
      };
    },

    async ensurePermissions({ accessibility, screen, elevation }) {
      if (accessibility) await guard?.requirePermission('accessibility');
      if (screen) await guard?.requirePermission('screen');
      // Some windows don't report their process.
      if (elevation && elevation.pid > 0) await guard?.requirePermission('elevation', elevation);
    },
  };
}
