import { reasonOf } from '../../node/reasonOf';

export type ToolErrorCode =
  'exec_failed' | 'permission_denied' | 'cancelled' | 'path_not_allowed' | 'unsupported_kind';

/** Thrown when a tool fails, with a message for the agent and the user. */
export class ToolError extends Error {
  override readonly name = 'ToolError';

  constructor(
    readonly code: ToolErrorCode,
    message: string,
  ) {
    super(message);
  }
}

export function toToolError(value: unknown, code: ToolErrorCode = 'exec_failed'): ToolError {
  if (value instanceof ToolError) return value;
  return new ToolError(code, reasonOf(value));
}
