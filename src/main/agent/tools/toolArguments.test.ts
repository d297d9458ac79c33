import { expect, test } from 'vitest';
import { boolArg, intArg, optionalStringArg, requiredStringArg } from './toolArguments';

test('a text may be a number, but not blank', () => {
  expect(requiredStringArg({ id: 5 }, 'id')).toBe('5');
  expect(optionalStringArg({ id: ' ' }, 'id')).toBeUndefined();
  for (const id of [undefined, null, ' ', {}]) {
    expect(() => requiredStringArg({ id }, 'id')).toThrow('missing required string argument "id"');
  }
});

test.each<[value: unknown, number: number | null]>([
  ['12.9', 10],
  [-3.9, 1],
  [3.9, 3],
  ['', 5],
  [null, 5],
  ['many', null],
  [Number.NaN, null],
])('%j becomes %s in a range of 1 to 10 with default 5', (limit, number) => {
  const read = () => intArg({ limit }, 'limit', { fallback: 5, min: 1, max: 10 });
  if (number === null) expect(read).toThrow('"limit" must be a number');
  else expect(read()).toBe(number);
});

test.each<[value: unknown, flag: boolean]>([
  [' Yes ', true],
  ['no', false],
  [0, false],
  [2, true],
  [undefined, true],
  [{}, true],
])('%j is read as %s if the default is true', (all, flag) => {
  expect(boolArg({ all }, 'all', true)).toBe(flag);
});
