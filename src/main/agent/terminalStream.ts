import type { TerminalChunk } from '../../shared/records/tools';
import type { ShellWindow } from '../../shell/shell';
import { isBehind } from '../waitForPage';

const FLUSH_DELAY_MS = 16;
/** Number of characters after which the next message is delayed: users can't read that fast. */
const LONG_MESSAGE = 65_536;
const LONG_DELAY_MS = 100;
/**
 * Maximum number of characters of each call that wait for the next message. The page keeps only the last
 * 200,000, not counting control sequences, so programs needn't wait for it to receive more.
 */
const MAX_WAITING = 300_000;

type Waiting = { -readonly [Field in keyof TerminalChunk]: TerminalChunk[Field] };

interface Queue {
  /** Keyed by call, so that a call with much output doesn't displace the output of another. */
  readonly calls: Map<string, { readonly chunks: Waiting[]; length: number }>;
  length: number;
  timer: NodeJS.Timeout | undefined;
}

/** Sends the live output of tool calls to the pages. */
export interface TerminalStream {
  pushTerminalData(window: ShellWindow | null, chunk: TerminalChunk): void;
  flushTerminal(window: ShellWindow): void;
  /** Prints a line in which a tool describes what it does. */
  logToolLine(window: ShellWindow | null, callId: string, runId: string, text: string): void;
}

export function createTerminalStream(): TerminalStream {
  const queues = new WeakMap<ShellWindow, Queue>();
  const sentLong = new WeakSet<ShellWindow>();

  const flushTerminal = (window: ShellWindow): void => {
    const queue = queues.get(window);
    if (!queue) return;
    clearTimeout(queue.timer);
    queues.delete(window);
    if (window.destroyed) return;
    if (queue.length >= LONG_MESSAGE) sentLong.add(window);
    else sentLong.delete(window);
    for (const { chunks } of queue.calls.values()) {
      for (const chunk of chunks) window.page.push('TOOL_TERMINAL_DATA', chunk);
    }
  };

  const flushSoon = (window: ShellWindow, queue: Queue): void => {
    const delay = sentLong.has(window) ? LONG_DELAY_MS : FLUSH_DELAY_MS;
    queue.timer = setTimeout(() => {
      if (isBehind(window.page)) flushSoon(window, queue);
      else flushTerminal(window);
    }, delay).unref();
  };

  const pushTerminalData = (window: ShellWindow | null, chunk: TerminalChunk): void => {
    if (!window || window.destroyed) return;
    let queue = queues.get(window);
    if (!queue) {
      queue = { calls: new Map(), length: 0, timer: undefined };
      queues.set(window, queue);
      flushSoon(window, queue);
    }
    let call = queue.calls.get(chunk.call_id);
    if (!call) {
      call = { chunks: [], length: 0 };
      queue.calls.set(chunk.call_id, call);
    }
    const { chunks } = call;
    const last = chunks.at(-1);
    if (last && continues(last, chunk)) last.data += chunk.data;
    else chunks.push({ ...chunk });
    call.length += chunk.data.length;
    queue.length += chunk.data.length;
    while (chunks[0] && call.length - chunks[0].data.length >= MAX_WAITING) {
      call.length -= chunks[0].data.length;
      chunks.shift();
    }
  };

  return {
    pushTerminalData,
    flushTerminal,
    logToolLine(window, callId, runId, text) {
      pushTerminalData(window, { call_id: callId, run_id: runId, stream: 'system', data: `${text}\r\n` });
    },
  };
}

/**
 * Whether a chunk can be appended to the last one. Commands are sent as messages of their own, and long
 * messages aren't extended.
 */
function continues(last: TerminalChunk, next: TerminalChunk): boolean {
  return (
    last.command === undefined &&
    next.command === undefined &&
    last.data.length < LONG_MESSAGE &&
    last.run_id === next.run_id &&
    last.stream === next.stream
  );
}
