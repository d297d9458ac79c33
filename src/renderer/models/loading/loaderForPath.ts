import { ReadProblem, readAs } from '../../app/files/readAs';
import type { ModelLoader } from '../preparedModel';
import { isTooOld } from './tooOld';

/** Creates a loader. The code for its format is loaded with the first file. */
function loader(
  exts: readonly string[],
  format: string,
  start: () => Promise<ModelLoader['load']>,
): ModelLoader {
  return {
    exts,
    async load(bytes, options) {
      const load = await start();
      return readAs(format, bytes, async () => {
        try {
          return await load(bytes, options);
        } catch (error) {
          if (!isTooOld(error)) throw error;
          const advice = 'Export it again with a newer version of the format.';
          throw new ReadProblem(`This ${format} file is too old to be read. ${advice}`, { cause: error });
        }
      });
    },
  };
}

const loaders = [
  loader(['ifc'], 'IFC', async () => (await import('./ifc/ifcLoader')).loadIfc),
  loader(['glb', 'gltf'], 'glTF', async () => (await import('./gltf/gltfLoader')).loadGltf),
  loader(['fbx'], 'FBX', async () => (await import('./fbx/fbxLoader')).loadFbx),
];

/** Returns the loader for a file extension, given in lower case and without the dot. */
export function loaderForPath(extension: string): ModelLoader | undefined {
  return loaders.find(({ exts }) => exts.includes(extension));
}
