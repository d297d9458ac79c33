import type { ToolExecContext } from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';

/** A tool call with its context. */
export interface ToolCall {
  readonly id: string;
  readonly context: ToolExecContext;
  /** Window that shows the output and questions of the tool. */
  readonly window: ShellWindow;
}

/**
 * Arguments as received from the service, without validation. If `Name` lists the arguments, no others can be
 * read.
 */
export type ToolPayload<Name extends string = string> = { readonly [Each in Name]?: unknown };
