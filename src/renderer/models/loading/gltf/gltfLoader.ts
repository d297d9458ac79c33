import { Group, Line, type Object3D, Points } from 'three';
import { MeshoptDecoder } from 'three/addons/libs/meshopt_decoder.module.js';
import { DRACOLoader } from 'three/addons/loaders/DRACOLoader.js';
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js';
import { throwIfAborted } from '../../aborted';
import type { ModelLoader } from '../../preparedModel';
import { buildPreparedModel } from '../buildPreparedModel';
import { facelessWarning } from '../facelessWarning';
import { placeModel } from '../placeModel';
import { poseMeshes } from '../poseMeshes';
import { convertOldMaterials } from './convertOldMaterials';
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
      .register(convertOldMaterials)
      .parseAsync(bytes.buffer, '');
    throwIfAborted(signal);
    await poseMeshes(scene, signal);
    const root = new Group().add(scene);
    tagElements(scene);
    const factor = isForeign ? placeModel(root, 'auto') : 1;
    const model = await buildPreparedModel(root, {
      describe: describeNode,
      levels: levelsIn(scene),
      frameOrigin: frameOriginIn(scene),
      signal,
    });
    if (factor !== 1) model.warnings.push(guessedUnit(factor));
    if (isForeign) model.warnings.push(...facelessWarning(facelessParts(scene)));
    return model;
  } finally {
    draco.dispose();
    files.release();
  }
};

/** Returns the warning that the unit of a large model was guessed. */
function guessedUnit(factor: number): string {
  const unit = factor === 0.01 ? 'centimetres' : 'millimetres';
  return `Shown in ${unit}, because it would be over 1.5 km long in metres. Its sizes may be wrong.`;
}

function facelessParts(scene: Object3D): number {
  let count = 0;
  scene.traverse((object) => {
    if (object instanceof Line || object instanceof Points) count += 1;
  });
  return count;
}
