import { AsyncLocalStorage } from 'node:async_hooks';
import type { ShellWindow } from '../../shell/shell';

/** For whom the work of a tool call is done: permission requests made deep inside it are shown there. */
export interface ToolRunContext {
  readonly win?: ShellWindow;
  readonly callId: string;
  readonly runId: string;
}

const contexts = new AsyncLocalStorage<ToolRunContext>();

export function runWithToolContext<Result>(context: ToolRunContext, task: () => Result): Result {
  return contexts.run(context, task);
}

/** The context of the innermost task around the caller, also after its waits. */
export function currentToolContext(): ToolRunContext | null {
  return contexts.getStore() ?? null;
}
