import { Group } from 'three';
import { MeshoptDecoder } from 'three/addons/libs/meshopt_decoder.module.js';
import { DRACOLoader } from 'three/addons/loaders/DRACOLoader.js';
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js';
import { throwIfAborted } from '../../aborted';
import type { ModelLoader } from '../../preparedModel';
import { buildPreparedModel } from '../buildPreparedModel';
import { placeModel } from '../placeModel';
import { poseMeshes } from '../poseMeshes';
import { FilesOfGltf } from './FilesOfGltf';
import { frameOriginIn, levelsIn } from './metadata';
import { describeNode, tagElements } from './tagElements';
import { yieldBetweenNodes } from './yieldBetweenNodes';

export const loadGltf: ModelLoader['load'] = async (bytes, { path, signal, isForeign } = {}) => {
  // The decoder only starts when a compressed mesh is found.
  const draco = new DRACOLoader();
  const files = new FilesOfGltf(path, signal);
  try {
    const { scene } = await new GLTFLoader()
      .setDRACOLoader(draco)
      .setMeshoptDecoder(MeshoptDecoder)
      .register(files.plugin)
      .register(yieldBetweenNodes)
      .parseAsync(bytes.buffer, '');
    throwIfAborted(signal);
    await poseMeshes(scene, signal);
    const root = new Group().add(scene);
    tagElements(scene);
    if (isForeign) placeModel(root, 'auto');
    return await buildPreparedModel(root, {
      describe: describeNode,
      levels: levelsIn(scene),
      frameOrigin: frameOriginIn(scene),
      signal,
    });
  } finally {
    draco.dispose();
    files.release();
  }
};
