import type { AppLease, LeaseOwner } from '../../../os/computer/apps/AppLeases';
import { ToolError } from '../../../os/toolError';
import { type FunctionTool, logLine, type ToolServices } from '../tool';
import type { ToolCall, ToolPayload } from '../toolCall';

const STOP_CHECK_MS = 50;

/** Returns the name of the program that a tool should control. */
export function appArg({ app }: ToolPayload, tool: string): string {
  if (typeof app === 'string' && app.trim() !== '') return app.trim();
  throw new ToolError(
    'exec_failed',
    `${tool}: missing "app" (bundle id from request_access, or an app name)`,
  );
}

export function numberArg(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

export function scaleArg(args: ToolPayload): number | undefined {
  const scale = numberArg(args.scale);
  if (scale === undefined || (scale > 0 && scale <= 1)) return scale;
  throw new ToolError('exec_failed', 'scale must be between 0 and 1');
}

export function ownerOf({ context: { run_id, subagent_id } }: ToolCall): LeaseOwner {
  return subagent_id ? { run_id, subagent_id } : { run_id };
}

/** Throws if other programs can't be controlled on this machine, or the user doesn't allow it. */
export async function ensureAppControl(services: ToolServices): Promise<void> {
  services.desktop.helper.requireWindowHelper();
  await services.desktop.permissions.ensurePermissions({ accessibility: true, screen: true });
}

/** Shows the user what the agent does in another program. */
export function logAppCall(detail: string, call: ToolCall, services: ToolServices): void {
  const { subagent_id } = call.context;
  logLine(`${subagent_id ? `[${subagent_id}] ` : ''}ƒ ${detail}`, call, services);
}

/** Throws if the user has stopped the run, or all runs with the kill switch. */
export function refuseWhenEnded({ context }: ToolCall, services: ToolServices): void {
  services.refuseWhenStopped(context.run_id);
  services.desktop.computer.refuseWhenArmed();
}

/**
 * Runs an action of the agent. The signal is aborted as soon as the user stops the run or uses the kill switch,
 * because a slow program could otherwise still carry out the action afterwards.
 */
export async function whileAllowed<Result>(
  call: ToolCall,
  services: ToolServices,
  action: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  refuseWhenEnded(call, services);
  const stop = new AbortController();
  const checks = setInterval(() => {
    try {
      refuseWhenEnded(call, services);
    } catch (error) {
      stop.abort(error);
    }
  }, STOP_CHECK_MS);
  try {
    return await action(stop.signal);
  } finally {
    clearInterval(checks);
  }
}

/**
 * Returns a tool that the user can stop with the kill switch, and that refuses to run while the switch is on.
 */
export function withKillSwitch(tool: FunctionTool): FunctionTool {
  return (args, call, services) =>
    services.desktop.computer.underKillSwitch(() => tool(args, call, services));
}

/** Runs a task while no other call and no other agent can control the program. */
export function withExclusiveApp<Result>(
  app: string,
  tool: string,
  call: ToolCall,
  services: ToolServices,
  task: (lease: AppLease) => Promise<Result>,
  { anew = false } = {},
): Promise<Result> {
  const { leases, resolveAppTarget, withAppLease } = services.desktop.apps;
  const key = leases.keyOf(app);
  return withAppLease(key, app, async () => {
    refuseWhenEnded(call, services);
    const known = anew ? undefined : leases.find(app);
    const lease = known ?? (await resolveAppTarget(app));
    // Calls that use another name of the program wait under the key that has just been found.
    if (leases.keyOf(app) !== key) return withExclusiveApp(app, tool, call, services, task);
    // A run that was stopped during the search has already released its programs.
    refuseWhenEnded(call, services);
    leases.claimAppLease(lease, ownerOf(call), tool);
    return task(lease);
  });
}
