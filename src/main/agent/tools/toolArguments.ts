import { ToolError } from '../../os/toolError';
import type { ToolPayload } from './toolCall';

/** The service sends the arguments of a function as a record or as the JSON text of one. */
export function parseToolArguments(value: unknown, tool: string): ToolPayload {
  let args = value ?? {};
  if (typeof args === 'string') {
    try {
      args = args.trim() === '' ? {} : JSON.parse(args);
    } catch {
      throw new ToolError('exec_failed', `${tool}: the arguments are not valid JSON`);
    }
  }
  if (typeof args !== 'object' || args === null || Array.isArray(args)) {
    throw new ToolError('exec_failed', `${tool}: the arguments must be named values`);
  }
  return args as ToolPayload; // The check leaves only records; the compiler knows them as `object`.
}
