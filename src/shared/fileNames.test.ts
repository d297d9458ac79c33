import { expect, it } from 'vitest';
import { validateFileName } from './fileNames';

it.each([
  ['', 'Enter a name.'],
  [null, 'Enter a name.'],
  ['..', '".." is not a valid name.'],
  ['a\tb', 'A name cannot contain control characters.'],
  ['a:b/c', 'A name cannot contain ":".'],
  ['a.', 'A name cannot end with a dot or a space.'],
  ['aux.txt', '"aux" is a reserved name.'],
  ['Com1 .txt', '"Com1" is a reserved name.'],
  ['LPT²', '"LPT²" is a reserved name.'],
  ['建'.repeat(86), 'That name is too long (255 bytes at most).'],
])('rejects %j', (name, message) => {
  expect(validateFileName(name)).toEqual({ ok: false, message });
});

it.each(['com0.txt', 'console', ' a', '.env', 'a'.repeat(255), '建'.repeat(85)])('accepts %j', (name) => {
  expect(validateFileName(name)).toEqual({ ok: true });
});
