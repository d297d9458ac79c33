import type { PermissionKind } from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';
import { currentToolContext, type ToolRunContext } from '../toolContext';
import { ToolError } from '../toolError';
import type { Approvals } from './approvals';
import type { ElevationTarget, PermissionState, PermissionSystem, Refusal } from './permissionSystem';
import { type PermissionWait, startPermissionWait } from './permissionWait';

/** Makes a tool wait until it has the permission that it needs. */
export interface PermissionGuard {
  requirePermission(kind: PermissionKind, target?: ElevationTarget): Promise<void>;
  /** Checks again immediately, and lets the system ask the user. */
  requestPermission(kind: PermissionKind): Promise<void>;
  cancelPermissionWaits(runId?: string): void;
}

export function createPermissionGuard(system: PermissionSystem, approvals: Approvals): PermissionGuard {
  /** Waits for the user's decision, keyed by permission. All runs that need a permission share its wait. */
  const waits = new Map<string, PermissionWait>();
  /** Permissions that were refused, with the run. The same run doesn't ask again. */
  const declined = new Set<string>();
  const stoppedRuns = new Set<string>();

  const stateOf = (kind: PermissionKind, target?: ElevationTarget) =>
    system.permissionState(kind, target).catch((): PermissionState => 'missing');
  const prompt = (kind: PermissionKind) => system.prompt(kind).catch(() => false);

  const startWait = (
    permission: string,
    kind: PermissionKind,
    target: ElevationTarget | undefined,
    window: ShellWindow,
    { callId, runId }: ToolRunContext,
  ): PermissionWait => {
    const wait = startPermissionWait({
      window,
      approvals,
      pollMs: system.pollMs,
      request: {
        kind: `os_permission_${kind}`,
        detail: system.permissionRequestDetail(kind, target),
        call_id: callId,
        run_id: runId,
      },
      isPresent: async () => (await stateOf(kind, target)) === 'present',
    });
    waits.set(permission, wait);
    void wait.ended.then((result) => {
      waits.delete(permission);
      if (result === 'declined' || result === 'timeout') declined.add(`${runId}:${permission}`);
    });
    void prompt(kind);
    return wait;
  };

  return {
    async requirePermission(kind, target) {
      const context = currentToolContext();
      const window = context?.win;
      const permission = target ? `${kind}:${target.pid}` : kind;
      const refusal = `${context?.runId}:${permission}`;
      const refuse = (reason: Refusal) =>
        new ToolError('permission_denied', system.permissionHint(kind, reason, target));

      const state = await stateOf(kind, target);
      if (state === 'present') {
        declined.delete(refusal);
        return;
      }
      if (state === 'restricted') throw refuse('restricted');
      if (!window || window.destroyed) {
        await prompt(kind);
        if ((await stateOf(kind, target)) === 'present') return;
        throw refuse('missing');
      }
      if (declined.has(refusal)) throw refuse('declined');
      // The run may have been stopped during the first check, before there was a wait to cancel.
      const result = stoppedRuns.has(context.runId)
        ? 'cancelled'
        : await (waits.get(permission) ?? startWait(permission, kind, target, window, context)).ended;
      if (result === 'cancelled') throw new ToolError('cancelled', system.stoppedText);
      if (result !== 'granted') throw refuse('declined');
    },

    async requestPermission(kind) {
      for (const wait of waits.values()) if (wait.request.kind === `os_permission_${kind}`) wait.poke();
      await prompt(kind);
    },

    cancelPermissionWaits(runId) {
      if (runId) stoppedRuns.add(runId);
      for (const wait of waits.values()) {
        if (!runId || wait.request.run_id === runId) wait.finish('cancelled');
      }
    },
  };
}
