import { expect, test } from 'vitest';
import { fittingLines } from './fittingLines';
import { formatForModel } from './seen';

const doors = Array.from({ length: 50 }, (_, number) => `D-${number};0.885;2.135`);

test('a model that continues at next_offset reads every line once, and knows when it has read all', () => {
  const read: string[] = [];
  let offset: number | undefined = 0;
  while (offset !== undefined) {
    const window = {
      content: doors.slice(offset).join('\n'),
      total_lines: 50,
      truncated: false,
      version: '1',
    };
    const { output, count } = fittingLines(window, offset, 400);
    expect(formatForModel(output).length).toBeLessThanOrEqual(400);
    read.push(...output.content.split('\n'));
    offset = output.next_offset;
    expect(output.truncated).toBe(offset !== undefined);
    expect(read).toHaveLength(offset ?? 50);
    expect(count).toBeGreaterThan(0);
  }
  expect(read).toEqual(doors);
});

test('a line that is too long comes with a note, and doesn’t count as seen', () => {
  const content = `${'x'.repeat(5000)}\nend`;
  const window = { content, total_lines: 12, truncated: false, version: '1' };
  const { output, count } = fittingLines(window, 10, 1000);
  expect(count).toBe(0);
  expect(output).toMatchObject({
    truncated: true,
    next_offset: 11,
    note: expect.stringMatching(/^Line 11 has 5000 characters, of which you see the first 7\d\d\./),
  });
  expect(formatForModel(output).length).toBeLessThanOrEqual(1000);
});
