import { AsyncLocalStorage } from 'node:async_hooks';
import type { ShellWindow } from '../../shell/shell';

/** Context of a tool call. Permission requests made anywhere in its work are shown in its window. */
export interface ToolRunContext {
  readonly win?: ShellWindow;
  readonly callId: string;
  readonly runId: string;
}

const contexts = new AsyncLocalStorage<ToolRunContext>();

export function runWithToolContext<Result>(context: ToolRunContext, task: () => Result): Result {
  return contexts.run(context, task);
}

/** Returns the context of the innermost task around the caller, also after asynchronous steps. */
export function currentToolContext(): ToolRunContext | null {
  return contexts.getStore() ?? null;
}
