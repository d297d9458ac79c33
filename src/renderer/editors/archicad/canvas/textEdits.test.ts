import { expect, test } from 'vitest';
import type { TextChanges } from '../editorTypes';
import { textEditSpec } from './textEdits';

const INITIAL = { text: 'Hall', bold: false, italic: true, underline: false, heightMm: 2.5 };

test.each<[text: string, changes: TextChanges, fields: object | null]>([
  ['Hall', { bold: false, italic: true, heightMm: 2.5 }, null],
  [' \n', { bold: true }, null],
  ['Lobby', {}, { text: 'Lobby' }],
  ['Hall', { italic: false, heightMm: 3 }, { style: { italic: false, height: 3 } }],
])('the text "%s" with the style changes %j results in the fields %j', (text, changes, fields) => {
  const spec = textEditSpec({}, INITIAL, text, changes);
  expect(spec).toEqual(fields && { op: 'modify', fields: { Text: fields }, label: 'Edit Text' });
});
