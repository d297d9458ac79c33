import type { BufferGeometry, Material, Object3D } from 'three';

interface Drawn {
  readonly geometry?: BufferGeometry;
  readonly material: Material | Material[];
  readonly isMesh?: true;
}

/** Frees what the graphics card holds for the tree, and empties it. Lines may share their material. */
export function disposeObjectTree(root: Object3D): void {
  root.traverse((object) => {
    const { geometry, isMesh, material } = object as unknown as Drawn;
    geometry?.dispose();
    if (isMesh) for (const one of [material].flat()) one.dispose();
  });
  root.clear();
}
