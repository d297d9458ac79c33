import type { BufferGeometry, Material, Object3D } from 'three';
import { emptyObject } from './emptyObject';

/** Frees the graphics memory of all meshes and lines under `root`. They can still be drawn again. */
export function releaseDrawing(root: Object3D): void {
  root.traverse((object) => {
    const { geometry, material } = object as {
      geometry?: BufferGeometry;
      material?: Material | Material[];
    };
    geometry?.dispose();
    for (const each of [material ?? []].flat()) each.dispose();
  });
}

export function disposeObjectTree(root: Object3D): void {
  releaseDrawing(root);
  emptyObject(root);
}
