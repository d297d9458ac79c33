import { expect, test } from 'vitest';
import { truncateMiddle } from '../truncateMiddle';
import { cutOutput, TerminalLines } from './shellOutput';

test.each([
  [300, 100, 75, 25],
  [400, 0, 100, 0],
  [60, 40, 60, 40],
])('of %i and %i characters it keeps %i and %i', (stdout, stderr, keptOut, keptErr) => {
  const cut = cutOutput({ stdout: 'o'.repeat(stdout), stderr: 'e'.repeat(stderr) }, 100);
  expect([cut.stdout.length, cut.stderr.length]).toEqual([keptOut, keptErr]);
  expect(cut.stdout.includes('…[truncated')).toBe(stdout > keptOut);
});

test('keeps both ends of a long text', () => {
  expect(truncateMiddle(`begin${'-'.repeat(100)}end`, 32)).toBe('begi\n…[truncated 76 chars]…\n-end');
});

test('writes line breaks for a terminal, also those that arrive in two pieces', () => {
  const lines = new TerminalLines();
  const pieces = ['a\nb\r\nc\r', '\nd\r', 'e\r'].map((piece) => lines.write(piece));
  expect([...pieces, lines.end()]).toEqual(['a\r\nb\r\nc', '\r\nd', '\re', '\r']);
});
