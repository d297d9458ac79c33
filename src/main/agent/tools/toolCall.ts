import type { ToolExecContext } from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';
import type { AgentHands } from '../agent';

/** One tool call, as its worker sees it. */
export interface ToolCall {
  readonly id: string;
  readonly context: ToolExecContext;
  /** Where its output and its questions are shown. */
  readonly window: ShellWindow;
}

/** What the service sent; nothing has checked it yet. */
export type ToolPayload = Readonly<Record<string, unknown>>;

/** Does the work of one kind of tool call. What it throws becomes the call's failure. */
export type ToolWorker = (payload: ToolPayload, call: ToolCall, hands: AgentHands) => Promise<unknown>;

export interface FunctionToolResult {
  readonly output: unknown;
  /** Data URLs or Base64 texts of PNG pictures. */
  readonly images?: readonly string[];
}

/** Does the work of one named function, given its arguments. */
export type FunctionTool = (
  args: ToolPayload,
  call: ToolCall,
  hands: AgentHands,
) => Promise<FunctionToolResult>;
