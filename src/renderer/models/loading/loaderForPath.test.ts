import { expect, test } from 'vitest';
import { loaderForPath } from './loaderForPath';

test.each([
  ['gltf', /^This glTF file can't be read: ./],
  ['fbx', /^This FBX file can't be read: ./],
])('a damaged .%s file is told as such', async (extension, message) => {
  const loading = loaderForPath(extension)?.load(new TextEncoder().encode('{}'));
  await expect(loading).rejects.toThrow(message);
});

test('there is no loader for other files', () => {
  expect(loaderForPath('stl')).toBeUndefined();
});
