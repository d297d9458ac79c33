import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TerminalChunk } from '../../shared/records/tools';
import { createTerminalStream } from './terminalStream';
import { chunksOf, openWindow } from './testing/openAgent';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const chunk = (data: string, rest: Partial<TerminalChunk> = {}): TerminalChunk => ({
  ...{ call_id: 'call', run_id: 'run', stream: 'stdout', data },
  ...rest,
});

test('pieces of one stream reach the page as one message', () => {
  const { pushTerminalData } = createTerminalStream();
  const window = openWindow();
  const announced = chunk('$ ls\r\n', { stream: 'system', command: 'ls' });
  const sent = [announced, chunk('a'), chunk('b'), chunk('!', { stream: 'stderr' }), chunk('c')];
  for (const one of sent) pushTerminalData(window, one);
  vi.advanceTimersByTime(15);
  expect(chunksOf(window)).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(chunksOf(window)).toEqual([announced, chunk('ab'), sent[3], chunk('c')]);
  expect(sent[1]).toEqual(chunk('a'));
});

test('much output is sent at once, and none to a window that is gone', () => {
  const { pushTerminalData, flushTerminal } = createTerminalStream();
  const window = openWindow();
  pushTerminalData(window, chunk('x'.repeat(65_536)));
  expect(chunksOf(window)).toHaveLength(1);
  pushTerminalData(window, chunk('late'));
  window.destroy();
  flushTerminal(window);
  pushTerminalData(window, chunk('later'));
  vi.runAllTimers();
  expect(chunksOf(window)).toHaveLength(1);
});
