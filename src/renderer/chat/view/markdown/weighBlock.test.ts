import { expect, test } from 'vitest';
import { weighBlock } from './weighBlock';

const table = (columns: number, rows: number, cell = 'a') =>
  `${'a|'.repeat(columns)}\n${'-|'.repeat(columns)}\n${`${cell}\n`.repeat(rows)}`;

test.each([
  ['a table whose short rows stand for millions of cells', table(5000, 4000), false],
  ['a long schedule', table(5, 8000, 'Door|3|oak'), true],
  [
    'a very deep list',
    Array.from({ length: 200 }, (_, depth) => `${'  '.repeat(depth)}- a`).join('\n'),
    false,
  ],
  ['a line of many links', '[a](b)'.repeat(10_000), false],
  ['many short lines', 'a\n'.repeat(500_000), false],
  ['a long log in a block of code', `\`\`\`\n${'[a](b)\n'.repeat(100_000)}\`\`\`\n`, true],
  ['many links after a block of code', `\`\`\`\n\`\`\`\n${'[a](b)\n'.repeat(10_000)}`, false],
])('%s is only rendered as Markdown if this is quick', (_name, text, isRendered) => {
  expect(weighBlock(text) <= 1).toBe(isRendered);
});
