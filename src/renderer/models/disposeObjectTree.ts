import type { BufferGeometry, Material, Object3D } from 'three';

/** Frees what the graphics card holds for the meshes and lines under `root`, and empties it. */
export function disposeObjectTree(root: Object3D): void {
  root.traverse((object) => {
    const { geometry, material } = object as {
      geometry?: BufferGeometry;
      material?: Material | Material[];
    };
    geometry?.dispose();
    for (const one of [material ?? []].flat()) one.dispose();
  });
  root.clear();
}
