import { BufferAttribute, BufferGeometry, type Material, Mesh, type Object3D } from 'three';

/**
 * Splits meshes with several materials into one mesh for each, because merged meshes have a single material.
 */
export function splitByMaterial(root: Object3D): void {
  const mixed: Mesh<BufferGeometry, Material[]>[] = [];
  root.traverse((object) => {
    if (Array.isArray((object as Partial<Mesh>).material)) mixed.push(object as (typeof mixed)[number]);
  });
  for (const mesh of mixed) {
    const whole = mesh.geometry.index ? mesh.geometry.toNonIndexed() : mesh.geometry;
    for (const { start, count, materialIndex = 0 } of mesh.geometry.groups) {
      const material = mesh.material[materialIndex];
      if (material) mesh.add(new Mesh(pieceOf(whole, start, start + count), material));
    }
    mesh.geometry.dispose();
    mesh.geometry = new BufferGeometry();
  }
}

function pieceOf(whole: BufferGeometry, start: number, end: number): BufferGeometry {
  const piece = new BufferGeometry();
  for (const [name, { array, itemSize, normalized }] of Object.entries(whole.attributes)) {
    const values = array.slice(start * itemSize, end * itemSize);
    piece.setAttribute(name, new BufferAttribute(values, itemSize, normalized));
  }
  return piece;
}
