import { isRecord } from '../../../shared/isRecord';
import { ToolError } from '../../os/toolError';
import type { ToolPayload } from './toolCall';

/** The service sends the arguments of a function as a record or as the JSON text of one. */
export function parseToolArguments(value: unknown, tool: string): ToolPayload {
  let args: unknown = value ?? {};
  if (typeof args === 'string') {
    try {
      args = args.trim() === '' ? {} : JSON.parse(args);
    } catch {
      throw new ToolError('exec_failed', `${tool}: the arguments are not valid JSON`);
    }
  }
  if (!isRecord(args)) throw new ToolError('exec_failed', `${tool}: the arguments must be named values`);
  return args;
}
