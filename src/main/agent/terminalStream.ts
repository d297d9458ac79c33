import type { TerminalChunk } from '../../shared/records/tools';
import type { ShellWindow } from '../../shell/shell';

const FLUSH_DELAY_MS = 16;
const FLUSH_LENGTH = 65_536;

type Waiting = { -readonly [Field in keyof TerminalChunk]: TerminalChunk[Field] };

interface Queue {
  chunks: Waiting[];
  length: number;
  timer: NodeJS.Timeout | undefined;
}

/** The live output of tool calls on its way to the pages. */
export interface TerminalStream {
  pushTerminalData(window: ShellWindow | null, chunk: TerminalChunk): void;
  flushTerminal(window: ShellWindow): void;
  /** The line in which a tool sums up what it does. */
  logToolLine(window: ShellWindow | null, callId: string, runId: string, text: string): void;
}

export function createTerminalStream(): TerminalStream {
  const queues = new WeakMap<ShellWindow, Queue>();

  const flushTerminal = (window: ShellWindow): void => {
    const queue = queues.get(window);
    if (!queue) return;
    clearTimeout(queue.timer);
    queues.delete(window);
    if (window.destroyed) return;
    for (const chunk of queue.chunks) window.page.push('TOOL_TERMINAL_DATA', chunk);
  };

  const pushTerminalData = (window: ShellWindow | null, chunk: TerminalChunk): void => {
    if (!window || window.destroyed) return;
    let queue = queues.get(window);
    if (!queue) {
      queue = { chunks: [], length: 0, timer: undefined };
      queues.set(window, queue);
    }
    const last = queue.chunks.at(-1);
    if (last && continues(last, chunk)) last.data += chunk.data;
    else queue.chunks.push({ ...chunk });
    queue.length += chunk.data.length;
    if (queue.length >= FLUSH_LENGTH) flushTerminal(window);
    else queue.timer ??= setTimeout(flushTerminal, FLUSH_DELAY_MS, window).unref();
  };

  return {
    pushTerminalData,
    flushTerminal,
    logToolLine(window, callId, runId, text) {
      pushTerminalData(window, { call_id: callId, run_id: runId, stream: 'system', data: `${text}\r\n` });
    },
  };
}

/** A chunk that announces a command stays a message of its own. */
function continues(last: TerminalChunk, next: TerminalChunk): boolean {
  return (
    last.command === undefined &&
    next.command === undefined &&
    last.call_id === next.call_id &&
    last.run_id === next.run_id &&
    last.stream === next.stream
  );
}
