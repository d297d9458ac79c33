import { Box3, type Matrix4, type Mesh, Vector3 } from 'three';
import type { SurfaceFaces } from '../../../shared/cad/archicad/surfaces';
import { uuidToIfcGuid } from '../../../shared/cad/ifcGuid';
import { eachInSlices } from '../eachInSlices';
import { elementOfObject } from '../elementTags';
import { isMesh } from '../loading/isMesh';
import type { PreparedModel } from '../preparedModel';
import { estimateArchicadTransform, modelToArchicad } from './archicadTransform';

const PARALLEL = 0.995;
const NEAREST = 0.01;
const MIN_NORMAL_LENGTH = 1e-12;

/**
 * Finds the painted surface of each triangle, for all meshes of elements with painted faces. Triangles
 * without one get -1. Rejects with an "AbortError" when aborted.
 */
export async function assignPaintedFaces(
  { root }: PreparedModel,
  faces: readonly SurfaceFaces[],
  signal?: AbortSignal,
): Promise<ReadonlyMap<Mesh, Int32Array>> {
  const assigned = new Map<Mesh, Int32Array>();
  const byTag = new Map(faces.map((entry) => [uuidToIfcGuid(entry.guid), entry]));
  const groups = new Map<SurfaceFaces, Mesh[]>();
  root.updateWorldMatrix(true, true);
  root.traverse((object) => {
    const entry = isMesh(object) && byTag.get(elementOfObject(object));
    if (!entry) return;
    const group = groups.get(entry);
    if (group) group.push(object);
    else groups.set(entry, [object]);
  });

  const options = signal ? { signal } : {};
  const pairs: { archicad: SurfaceFaces['box']; model: Box3 }[] = [];
  await eachInSlices(
    [...groups],
    ([{ box }, meshes]) => {
      const model = new Box3();
      for (const mesh of meshes) model.expandByObject(mesh, true);
      pairs.push({ archicad: box, model });
    },
    options,
  );
  const transform = estimateArchicadTransform(pairs);
  if (!transform) return assigned;

  const toArchicad = modelToArchicad(transform);
  const pieces = [...groups].flatMap(([entry, meshes]) => meshes.map((mesh) => ({ entry, mesh })));
  await eachInSlices(
    pieces,
    ({ entry, mesh }) => {
      const surfaces = surfacesOfTriangles(mesh, toArchicad.clone().multiply(mesh.matrixWorld), entry.planes);
      if (surfaces.some((surface) => surface >= 0)) assigned.set(mesh, surfaces);
    },
    options,
  );
  return assigned;
}

function surfacesOfTriangles(
  { geometry }: Mesh,
  toArchicad: Matrix4,
  planes: SurfaceFaces['planes'],
): Int32Array {
  const position = geometry.getAttribute('position');
  const { index } = geometry;
  const surfaces = new Int32Array(Math.floor((index?.count ?? position.count) / 3)).fill(-1);
  const a = new Vector3();
  const b = new Vector3();
  const c = new Vector3();
  const normal = new Vector3();
  const edge = new Vector3();
  const corners = [a, b, c];
  for (const triangle of surfaces.keys()) {
    for (const [corner, point] of corners.entries()) {
      const vertex = triangle * 3 + corner;
      point.fromBufferAttribute(position, index ? index.getX(vertex) : vertex).applyMatrix4(toArchicad);
    }
    normal.subVectors(b, a).cross(edge.subVectors(c, a));
    if (normal.length() < MIN_NORMAL_LENGTH) continue;
    normal.normalize();
    const centre = a.add(b).add(c).divideScalar(3);
    let nearest = NEAREST;
    for (const [surface, x, y, z, offset] of planes) {
      if (Math.abs(normal.x * x + normal.y * y + normal.z * z) < PARALLEL) continue;
      const distance = Math.abs(centre.x * x + centre.y * y + centre.z * z - offset);
      if (distance > nearest) continue;
      nearest = distance;
      surfaces[triangle] = surface;
    }
  }
  return surfaces;
}
