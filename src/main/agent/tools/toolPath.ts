import { pathPolicyFor } from '../paths/pathPolicy';
import type { ToolServices } from './tool';
import { requiredStringArg } from './toolArguments';
import type { ToolCall, ToolPayload } from './toolCall';

/** The absolute path that the agent means; throws when its chat may not use it. */
export function toolPath(path: string, { context }: ToolCall, services: ToolServices): string {
  return services.paths.resolveToolPath(path, context.roots, pathPolicyFor(context));
}

export function pathArg(
  args: ToolPayload,
  name: string,
  tool: string,
  call: ToolCall,
  services: ToolServices,
): string {
  return toolPath(requiredStringArg(args, name, tool), call, services);
}
