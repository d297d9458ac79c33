import { expect, test } from 'vitest';
import { isSlashAtWordStart, isSlashQuery, type NodeBefore } from './findSlashQuery';

test.each([
  ['', true],
  ['fire door', true],
  ['a'.repeat(40), true],
  ['a'.repeat(41), false],
  [' door', false],
  ['fire  door', false],
  ['fire\ndoor', false],
])('“%s” can be a query for the menu: %s', (text, answer) => {
  expect(isSlashQuery(text)).toBe(answer);
});

const node = (nodeName: string, more: Partial<NodeBefore> = {}): NodeBefore => ({
  nodeName,
  nodeValue: null,
  previousSibling: null,
  ...more,
});
const text = (nodeValue: string, previousSibling: NodeBefore | null = null) =>
  node('#text', { nodeValue, previousSibling });

test.each<[string, NodeBefore, number, boolean]>([
  ['inside a word', text('and/or'), 3, false],
  ['after a space', text('and /or'), 4, true],
  ['at the beginning', text('/or'), 0, true],
  ['on a new line', text('/or', node('BR')), 0, true],
  ['after a chip', text('/or', text('', node('SPAN', { contentEditable: 'false' }))), 0, true],
  ['after text that ends with a word', text('/or', text('and')), 0, false],
  ['after text that ends with a space', text('/or', text('and\u00a0')), 0, true],
])('a slash %s', (_name, place, at, answer) => {
  expect(isSlashAtWordStart(place, at)).toBe(answer);
});
