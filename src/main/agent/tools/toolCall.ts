import type { ToolExecContext } from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';

/** One tool call, as its worker sees it. */
export interface ToolCall {
  readonly id: string;
  readonly context: ToolExecContext;
  /** Where its output and its questions are shown. */
  readonly window: ShellWindow;
}

/** What the service sent; nothing has checked it yet. Where the names are told, no other can be read. */
export type ToolPayload<Name extends string = string> = { readonly [Each in Name]?: unknown };
