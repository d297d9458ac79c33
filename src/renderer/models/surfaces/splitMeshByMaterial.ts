import { BufferGeometry, type Material, Mesh } from 'three';

/**
 * Replaces a mesh with one mesh for each material of its triangles. They share its vertices and tag.
 * `surfaces` has a number for each triangle, or -1 for those that keep the mesh's own material.
 */
export function splitMeshByMaterial(
  mesh: Mesh,
  surfaces: Int32Array,
  materialOf: (surface: number) => Material | undefined,
): void {
  const [own] = [mesh.material].flat();
  const { geometry, parent } = mesh;
  const groups = new Map<Material, number[]>();
  for (const [triangle, surface] of surfaces.entries()) {
    const material = (surface >= 0 && materialOf(surface)) || own;
    if (!material) return;
    const vertices = groups.get(material) ?? [];
    groups.set(material, vertices);
    for (const vertex of [triangle * 3, triangle * 3 + 1, triangle * 3 + 2]) {
      vertices.push(geometry.index ? geometry.index.getX(vertex) : vertex);
    }
  }
  const [[only] = [own]] = groups;
  if (groups.size < 2) {
    if (only) mesh.material = only;
    return;
  }
  if (!parent) return;
  for (const [material, vertices] of groups) {
    const shape = new BufferGeometry();
    for (const [name, values] of Object.entries(geometry.attributes)) shape.setAttribute(name, values);
    shape.setIndex(vertices);
    const part = new Mesh(shape, material);
    part.matrix.copy(mesh.matrix);
    part.matrixAutoUpdate = false;
    part.matrixWorldNeedsUpdate = true;
    part.userData = { ...mesh.userData };
    parent.add(part);
  }
  parent.remove(mesh);
}
