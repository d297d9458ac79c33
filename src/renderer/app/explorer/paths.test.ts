import { expect, test } from 'vitest';
import { baseName, isInsidePath, parentPath, relativePath, samePath } from './paths';

test.each([
  ['C:\\a', 'C:\\', 'a'],
  ['/a', '/', 'a'],
  ['a', 'a', 'a'],
  ['/a/b/', '/a', 'b'],
  ['\\\\office\\plans\\x.pdf', '\\\\office\\plans', 'x.pdf'],
])('%s lies in %s as %s', (path, parent, name) => {
  expect([parentPath(path), baseName(path)]).toEqual([parent, name]);
});

test('a folder holds what lies below it, not what merely begins like it', () => {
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
])('from %s, %s is %j', (folder, path, relative) => {
  expect(relativePath(folder, path)).toBe(relative);
});
