import type { TerminalChunk } from '../../shared/records/tools';
import type { ShellWindow } from '../../shell/shell';
import { lagsBehind } from '../pageCatchesUp';

const FLUSH_DELAY_MS = 16;
const FLUSH_LENGTH = 65_536;
/**
 * Characters of each call that wait for a page that is busy. It keeps the last 200,000, counted without colours
 * and the like; a program is not to wait for it to take what it will forget.
 */
const MOST_WAITING = 400_000;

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

  const flushTerminal = (window: ShellWindow): void => {
    const queue = queues.get(window);
    if (!queue) return;
    clearTimeout(queue.timer);
    queues.delete(window);
    if (window.destroyed) return;
    for (const { chunks } of queue.calls.values()) {
      for (const chunk of chunks) window.page.push('TOOL_TERMINAL_DATA', chunk);
    }
  };

  const flushSoon = (window: ShellWindow, queue: Queue): void => {
    queue.timer = setTimeout(() => {
      if (lagsBehind(window.page)) flushSoon(window, queue);
      else flushTerminal(window);
    }, FLUSH_DELAY_MS).unref();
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
    if (queue.length >= FLUSH_LENGTH && !lagsBehind(window.page)) flushTerminal(window);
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
    last.data.length < FLUSH_LENGTH &&
    last.run_id === next.run_id &&
    last.stream === next.stream
  );
}
