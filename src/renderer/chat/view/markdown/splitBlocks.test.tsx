import { renderToStaticMarkup } from 'react-dom/server';
import Markdown from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { expect, test } from 'vitest';
import { splitBlocks } from './splitBlocks';

const draw = (text: string) =>
  renderToStaticMarkup(<Markdown remarkPlugins={[remarkGfm]}>{text}</Markdown>).replaceAll('>\n<', '><');

test.each([
  ['paragraphs', 'One.\n\nTwo.\n\n\nThree.', 3],
  ['a list with blank lines stays in one piece', '1. One\n\n2. Two\n\n   More of two.\n\nAfter it.', 2],
  ['code with blank lines', 'Code:\n\n```python\na = 1\n\nb = 2\n```\n\nDone.', 3],
  ['a fence within a longer fence', '````md\n```\n\nx\n```\n\ny\n````\n\nDone.', 2],
  ['code that is still being streamed', 'Code:\n\n~~~\na\n\nb', 2],
  ['a table after a list', '- a\n- b\n\n| x | y |\n| - | - |\n| 1 | 2 |\n\nEnd', 3],
  [
    'a text with links that are defined further down',
    `See [the plan][1] and [Notes].\n\n${'More. '.repeat(700)}\n\n[1]: https://example.com\n[notes]: /notes.md`,
    1,
  ],
  ['a long text with footnotes', `A[^a]\n\n${'More. '.repeat(900)}\n\nB[^b]\n\n[^a]: One\n[^b]: Two`, 1],
])('%s', (_name, text, count) => {
  const blocks = splitBlocks(text);
  expect(blocks).toHaveLength(count);
  expect(blocks.map(draw).join('')).toBe(draw(text));
});

test('a very long list is split, unless this would change its numbers', () => {
  const count = (item: string) => splitBlocks(item.repeat(60_000 / item.length)).length;
  expect([count('- A door.\n'), count('7. A door.\n'), count('1. A door.\n')]).toEqual([3, 3, 1]);
});
