import type { ModelLoader } from '../preparedModel';

/** What a format needs comes with its first file. */
const ifcLoader: ModelLoader = {
  exts: ['ifc'],
  load: async (...file) => (await import('./ifc/ifcLoader')).loadIfc(...file),
};
const gltfLoader: ModelLoader = {
  exts: ['glb', 'gltf'],
  load: async (...file) => (await import('./gltf/gltfLoader')).loadGltf(...file),
};
const fbxLoader: ModelLoader = {
  exts: ['fbx'],
  load: async (...file) => (await import('./fbxLoader')).loadFbx(...file),
};
const loaders = [ifcLoader, gltfLoader, fbxLoader];

/** The loader for a prepared file, by the lower-case extension of its path without the dot. */
export function loaderForPath(extension: string): ModelLoader | undefined {
  return loaders.find(({ exts }) => exts.includes(extension));
}
