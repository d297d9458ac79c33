import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TerminalChunk } from '../../shared/records/tools';
import { createTerminalStream } from './terminalStream';
import { chunksOf, openWindow } from './testing/openAgent';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const chunk = (data: string, rest: Partial<TerminalChunk> = {}): TerminalChunk => ({
  call_id: 'call',
  run_id: 'run',
  stream: 'stdout',
  data,
  ...rest,
});

test('chunks of one stream are sent to the page as one message', () => {
  const { pushTerminalData } = createTerminalStream();
  const window = openWindow();
  const announced = chunk('$ ls\r\n', { stream: 'system', command: 'ls' });
  const sent = [announced, chunk('a'), chunk('b'), chunk('!', { stream: 'stderr' }), chunk('c')];
  for (const chunk of sent) pushTerminalData(window, chunk);
  vi.advanceTimersByTime(15);
  expect(chunksOf(window)).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(chunksOf(window)).toEqual([announced, chunk('ab'), sent[3], chunk('c')]);
  expect(sent[1]).toEqual(chunk('a'));
});

test('a page gets only the end of long output, and a closed window gets nothing', () => {
  const { pushTerminalData, flushTerminal } = createTerminalStream();
  const window = openWindow();
  for (let piece = 0; piece < 100; piece += 1) pushTerminalData(window, chunk(`${piece}`.repeat(50_000)));
  vi.advanceTimersByTime(16);
  const shown = chunksOf(window)
    .map(({ data }) => data)
    .join('');
  expect(shown.length).toBeGreaterThanOrEqual(300_000);
  expect(shown.length).toBeLessThan(500_000);
  expect(shown.endsWith('99')).toBe(true);
  const sent = chunksOf(window).length;
  pushTerminalData(window, chunk('late'));
  window.destroy();
  flushTerminal(window);
  pushTerminalData(window, chunk('later'));
  vi.runAllTimers();
  expect(chunksOf(window)).toHaveLength(sent);
});
