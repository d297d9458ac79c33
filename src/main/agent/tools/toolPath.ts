import type { AgentHands } from '../agent';
import { pathPolicyFor } from '../paths/pathPolicy';
import { requiredStringArg } from './toolArguments';
import type { ToolCall, ToolPayload } from './toolCall';

/** The absolute path that the agent means; throws when its chat may not use it. */
export function toolPath(path: string, { context }: ToolCall, hands: AgentHands): string {
  return hands.resolveToolPath(path, context.roots, pathPolicyFor(context));
}

export function pathArg(
  args: ToolPayload,
  name: string,
  tool: string,
  call: ToolCall,
  hands: AgentHands,
): string {
  return toolPath(requiredStringArg(args, name, tool), call, hands);
}
