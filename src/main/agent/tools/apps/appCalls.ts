import type { AppLease, LeaseOwner } from '../../../os/computer/apps/AppLeases';
import { ToolError } from '../../../os/toolError';
import { type FunctionTool, logLine, type ToolServices } from '../tool';
import type { ToolCall, ToolPayload } from '../toolCall';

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
 * Returns a tool that the user can stop with the kill switch, and that refuses to run while the switch is on.
 */
export function withKillSwitch(tool: FunctionTool): FunctionTool {
  return (args, call, services) =>
    services.desktop.computer.underKillSwitch(call.window, () => tool(args, call, services));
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
  return services.desktop.apps.withAppLease(services.desktop.apps.leases.keyOf(app), app, async () => {
    refuseWhenEnded(call, services);
    const known = anew ? undefined : services.desktop.apps.leases.find(app);
    const lease = known ?? (await services.desktop.apps.resolveAppTarget(app));
    services.desktop.apps.leases.claimAppLease(lease, ownerOf(call), tool);
    return task(lease);
  });
}
