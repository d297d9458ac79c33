import { isAbort } from '../aborted';
import type { ModelLoader } from '../preparedModel';

/** What a format needs comes with its first file. */
function loader(
  exts: readonly string[],
  format: string,
  start: () => Promise<ModelLoader['load']>,
): ModelLoader {
  return {
    exts,
    async load(...file) {
      const load = await start();
      try {
        return await load(...file);
      } catch (error) {
        if (isAbort(error)) throw error;
        const reason = error instanceof Error ? error.message : String(error);
        throw new Error(`This ${format} file can't be read: ${reason}`, { cause: error });
      }
    },
  };
}

const loaders = [
  loader(['ifc'], 'IFC', async () => (await import('./ifc/ifcLoader')).loadIfc),
  loader(['glb', 'gltf'], 'glTF', async () => (await import('./gltf/gltfLoader')).loadGltf),
  loader(['fbx'], 'FBX', async () => (await import('./fbxLoader')).loadFbx),
];

/** The loader for a prepared file, by the lower-case extension of its path without the dot. */
export function loaderForPath(extension: string): ModelLoader | undefined {
  return loaders.find(({ exts }) => exts.includes(extension));
}
