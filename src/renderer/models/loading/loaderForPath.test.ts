import { expect, test, vi } from 'vitest';
import { loaderForPath } from './loaderForPath';

test.each([
  ['gltf', '{}', "This glTF file can't be read. It is damaged or incomplete."],
  ['fbx', '{}', "This FBX file can't be read. It is damaged or incomplete."],
  ['glb', '', 'This glTF file is empty.'],
])('explains what is wrong with a .%s file of "%s"', async (extension, text, message) => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const loading = loaderForPath(extension)?.load(new TextEncoder().encode(text));
  await expect(loading).rejects.toThrow(message);
  expect(log).toHaveBeenCalledTimes(text ? 1 : 0);
});

test('other files have no loader', () => {
  expect(loaderForPath('stl')).toBeUndefined();
});
