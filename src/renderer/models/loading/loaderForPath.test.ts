import { expect, test, vi } from 'vitest';
import { loaderForPath } from './loaderForPath';

test.each([
  ['gltf', '{}', 'This glTF file can’t be read. It is damaged or incomplete.'],
  ['fbx', '{}', 'This FBX file can’t be read. It is damaged or incomplete.'],
  ['glb', '', 'This glTF file is empty.'],
])('explains what is wrong with a .%s file of "%s"', async (extension, text, message) => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const loading = loaderForPath(extension)?.load(new TextEncoder().encode(text));
  await expect(loading).rejects.toThrow(message);
  expect(log).toHaveBeenCalledTimes(text ? 1 : 0);
});

test('says that a file is too old, not that it is damaged', async () => {
  const file = '; FBX 6.1.0 project file\nFBXHeaderExtension: {\n\tFBXVersion: 6100\n}\n';
  const loading = loaderForPath('fbx')?.load(new TextEncoder().encode(file));
  await expect(loading).rejects.toThrow('This FBX file is too old to be read.');
});

test('other files have no loader', () => {
  expect(loaderForPath('stl')).toBeUndefined();
});
