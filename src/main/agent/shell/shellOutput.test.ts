import { expect, test } from 'vitest';
import { PrintedText } from '../../os/PrintedText';
import { cutOutput, TerminalLines } from './shellOutput';

const printed = (text: string) => {
  const kept = new PrintedText(100);
  // Added in pieces, as the output of a program arrives.
  for (const piece of text.match(/.{1,7}/gs) ?? []) kept.add(piece);
  return kept;
};

test.each([
  [300, 300, 50, 50],
  [400, 0, 100, 0],
  [60, 40, 60, 40],
])('streams of %i and %i characters are cut to %i and %i', (stdout, stderr, keptOut, keptErr) => {
  const cut = cutOutput({ stdout: printed('o'.repeat(stdout)), stderr: printed('e'.repeat(stderr)) }, 100);
  expect([cut.stdout.length, cut.stderr.length]).toEqual([keptOut, keptErr]);
  expect(cut.stdout.includes('…[truncated')).toBe(stdout > keptOut);
});

test('keeps both ends of a long text and reports how much is missing', () => {
  const text = printed(`begin${'-'.repeat(1000)}end`);
  expect(text.cut(35)).toBe('begin\n…[truncated 999 chars]…\n-end');
  expect(text.cut()).toBe(`begin${'-'.repeat(45)}\n…[truncated 908 chars]…\n${'-'.repeat(47)}end`);
});

test('converts line breaks for a terminal, even if they arrive in two chunks', () => {
  const lines = new TerminalLines();
  const pieces = ['a\nb\r\nc\r', '\nd\r', 'e\r'].map((piece) => lines.write(piece));
  expect([...pieces, lines.end()]).toEqual(['a\r\nb\r\nc', '\r\nd', '\re', '\r']);
});
