import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { ToolOutputBlock } from './ToolOutputBlock';

const numbers = (count: number) => Array.from({ length: count }, (_, at) => at + 1).join('\n');

test.each([
  ['a short text is shown whole', `${numbers(8)}\n\n`, numbers(8), null],
  ['a long text is shortened to its first lines', numbers(9), `${numbers(8)}\n…`, 'Show all (9 lines)'],
  ['a long line is shown whole', 'x'.repeat(1000), `${'x'.repeat(1000)}\n…`, 'Show all (1 lines)'],
  ['a very long line is shortened', 'x'.repeat(200_000), `${'x'.repeat(4000)}\n…`, 'Show all (1 lines)'],
])('%s', (_name, text, shown, button) => {
  const markup = renderToStaticMarkup(<ToolOutputBlock text={text} />);
  expect(/<pre[^>]*>([^<]*)/.exec(markup)?.[1]).toBe(shown);
  expect(/<button[^>]*>([^<]*)/.exec(markup)?.[1] ?? null).toBe(button);
});
