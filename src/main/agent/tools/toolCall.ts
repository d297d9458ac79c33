import type { ToolExecContext } from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';

/** One tool call, as its worker sees it. */
export interface ToolCall {
  readonly id: string;
  readonly context: ToolExecContext;
  /** Where its output and its questions are shown. */
  readonly window: ShellWindow;
}

/** What the service sent; nothing has checked it yet. */
export type ToolPayload = Readonly<Record<string, unknown>>;
