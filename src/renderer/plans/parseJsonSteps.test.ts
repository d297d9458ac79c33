import { expect, test } from 'vitest';
import { parseJsonSteps } from './parseJsonSteps';

const items = Array.from({ length: 9000 }, (_, at) => ({ id: `"${at}" [é,\\`, box: [[at, { a: '}' }], []] }));

function parse(text: string): { readonly value: unknown; readonly steps: number } {
  const work = parseJsonSteps(new TextEncoder().encode(text), 'items');
  let steps = 1;
  let step = work.next();
  for (; !step.done; step = work.next()) steps += 1;
  return { value: step.value, steps };
}

test.each<[string, unknown]>([
  ['a long list', { version: 1, items, last: { more: [1] } }],
  ['an empty list', { items: [], last: 1 }],
  ['a file without the list', { other: [1, 2] }],
  ['another list of that name before it', { inner: { items: [1, 2] }, items }],
  ['another list of that name after it', { items: [], inner: { items: [1, 2] } }],
  ['a nested list only', { inner: { items } }],
])('%s is parsed as by JSON.parse', (_case, content) => {
  expect(parse(JSON.stringify(content)).value).toEqual(content);
});

test('a long list is parsed in several steps, and an incomplete file is rejected', () => {
  const text = JSON.stringify({ items });
  expect(parse(text).steps).toBeGreaterThan(2);
  for (const length of [text.length - 1, text.length - 40, 12]) {
    expect(() => parse(text.slice(0, length))).toThrow(SyntaxError);
  }
});
