import type { AppLease, LeaseOwner } from '../../../os/computer/apps/AppLeases';
import { ToolError } from '../../../os/toolError';
import type { AgentHands } from '../../agent';
import { logLine } from '../logLine';
import type { FunctionTool, ToolCall, ToolPayload } from '../toolCall';

/** What the tools that drive other programs have in common. */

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

/** Throws when other programs can't be reached here, or the user doesn't allow it. */
export async function ensureAppControl(hands: AgentHands): Promise<void> {
  hands.requireWindowHelper();
  await hands.ensurePermissions({ accessibility: true, screen: true });
}

/** Shows the user what the agent does with a program. */
export function logAppCall(detail: string, call: ToolCall, hands: AgentHands): void {
  const { subagent_id } = call.context;
  logLine(`${subagent_id ? `[${subagent_id}] ` : ''}ƒ ${detail}`, call, hands);
}

/** Throws once the user has stopped the run, or all of them by the kill switch. */
export function refuseWhenEnded({ context }: ToolCall, hands: AgentHands): void {
  hands.refuseWhenStopped(context.run_id);
  hands.refuseWhenArmed();
}

/** A tool that the user can end by the kill switch, and that does nothing while it is armed. */
export function underKillSwitch(tool: FunctionTool): FunctionTool {
  return (args, call, hands) => hands.underKillSwitch(call.window, () => tool(args, call, hands));
}

/** Runs the task as the only call, and for the only agent, that drives the program. */
export function driveApp<Result>(
  app: string,
  tool: string,
  call: ToolCall,
  hands: AgentHands,
  task: (lease: AppLease) => Promise<Result>,
  { anew = false } = {},
): Promise<Result> {
  return hands.withAppLease(hands.leases.keyOf(app), app, async () => {
    refuseWhenEnded(call, hands);
    const known = anew ? undefined : hands.leases.find(app);
    const lease = known ?? (await hands.resolveAppTarget(app));
    hands.leases.claimAppLease(lease, ownerOf(call), tool);
    return task(lease);
  });
}
