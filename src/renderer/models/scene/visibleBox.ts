import { Box3, type Object3D } from 'three';
import { isMesh } from '../loading/isMesh';

/** Returns the box around the visible meshes, or null if there are none. */
export function visibleBox(root: Object3D): Box3 | null {
  root.updateWorldMatrix(true, true);
  const all = new Box3();
  const meshBox = new Box3();
  root.traverseVisible((object) => {
    if (!isMesh(object)) return;
    const { geometry, matrixWorld } = object;
    if (!geometry.boundingBox) geometry.computeBoundingBox();
    if (geometry.boundingBox) all.union(meshBox.copy(geometry.boundingBox).applyMatrix4(matrixWorld));
  });
  return all.isEmpty() ? null : all;
}
