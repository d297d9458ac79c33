import type { TerminalChunk } from '../../shared/records/tools';
import type { ShellWindow } from '../../shell/shell';
import { isBehind } from '../pageCatchesUp';

const FLUSH_DELAY_MS = 16;
/** After a message as long as that, the next has time: nobody reads that fast. */
const LONG_MESSAGE = 65_536;
const LONG_DELAY_MS = 100;
/**
 * Characters of each call that wait for the next message. The page keeps the last 200,000, counted without
 * colours and the like; no program is to wait for it to take what it will forget.
 */
const MOST_WAITING = 300_000;

type Waiting = { -readonly [Field in keyof TerminalChunk]: TerminalChunk[Field] };

interface Queue {
  /** By call, since one that prints much must not push out what another has to say. */
  readonly calls: Map<string, { readonly chunks: Waiting[]; length: number }>;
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
    while (chunks[0] && call.length - chunks[0].data.length >= MOST_WAITING) {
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

/** A chunk that announces a command stays a message of its own, and a long one is complete. */
function continues(last: TerminalChunk, next: TerminalChunk): boolean {
  return (
    last.command === undefined &&
    next.command === undefined &&
    last.data.length < LONG_MESSAGE &&
    last.run_id === next.run_id &&
    last.stream === next.stream
  );
}
