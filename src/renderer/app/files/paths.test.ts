import { expect, test } from 'vitest';
import { baseName, isInsidePath, parentPath, relativePath, samePath } from './paths';

test.each([
  ['C:\\a', 'C:\\', 'a'],
  ['/a', '/', 'a'],
  ['a', 'a', 'a'],
  ['/a/b/', '/a', 'b'],
  ['\\\\office\\plans\\x.pdf', '\\\\office\\plans', 'x.pdf'],
])('the parent of %s is %s, and its name is %s', (path, parent, name) => {
  expect([parentPath(path), baseName(path)]).toEqual([parent, name]);
});

test('a path lies inside a folder only if it is below it, not if it just starts with the same text', () => {
  expect(isInsidePath('/a', '/ab')).toBe(false);
  expect(isInsidePath('/a/', '/a/b')).toBe(true);
  expect(isInsidePath('/', '/ab')).toBe(true);
  expect(samePath('/a/b/', '/a/b')).toBe(true);
});

test.each([
  ['C:\\p', 'C:\\p\\x\\y.txt', 'x/y.txt'],
  ['/p/', '/p', ''],
  ['/p', '/q/a', '/q/a'],
  ['/', '/a/b', 'a/b'],
])('relative to %s, the path of %s is %j', (folder, path, relative) => {
  expect(relativePath(folder, path)).toBe(relative);
});
