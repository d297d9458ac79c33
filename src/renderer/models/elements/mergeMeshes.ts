import { Box3, type InstancedMesh, type Material, Matrix4, type Mesh, type Object3D } from 'three';
import { eachInSlices, type SliceOptions } from '../eachInSlices';
import { elementOfObject } from '../elementTags';
import { isMesh } from '../loading/isMesh';
import type { PreparedModel } from '../preparedModel';
import { MeshBucket } from './MeshBucket';
import type { SceneElement } from './SceneElement';

export interface MergedMeshes {
  /** Ordered by the first use of their materials. */
  readonly buckets: readonly MeshBucket[];
  /** Ordered by their first mesh. */
  readonly elements: readonly SceneElement[];
}

interface Piece {
  readonly mesh: Mesh;
  readonly id: string;
  readonly transform: Matrix4;
}

/** Merges the meshes of a model by material, and records the triangles of each element. */
export async function mergeMeshes(
  model: Pick<PreparedModel, 'root' | 'elements'>,
  options: SliceOptions,
): Promise<MergedMeshes> {
  const pieces = piecesOf(model.root);
  const buckets = new Map<Material, MeshBucket>();
  const bucketOf = ({ material }: Mesh): MeshBucket => {
    const first = (Array.isArray(material) ? material[0] : material) as Material;
    const bucket = buckets.get(first) ?? new MeshBucket(buckets.size, first);
    buckets.set(first, bucket);
    return bucket;
  };
  for (const { mesh } of pieces) bucketOf(mesh).announce(mesh.geometry);
  for (const bucket of buckets.values()) bucket.allocate();

  const refs = new Map(model.elements.map((ref) => [ref.id, ref]));
  const elements = new Map<string, SceneElement>();
  const add = ({ mesh, id, transform }: Piece) => {
    const element = elements.get(id) ?? newElement(refs.get(id) ?? { id });
    elements.set(id, element);
    element.parts.push(bucketOf(mesh).add(mesh.geometry, transform, element.box));
  };
  await eachInSlices(pieces, add, options);
  for (const bucket of buckets.values()) bucket.finish();
  return { buckets: [...buckets.values()], elements: [...elements.values()] };
}

function newElement(ref: SceneElement['ref']): SceneElement {
  return { id: ref.id, ref, box: new Box3(), parts: [], edgeStart: 0, edgeCount: 0, visible: true };
}

function piecesOf(root: Object3D): readonly Piece[] {
  root.updateWorldMatrix(true, true);
  const pieces: Piece[] = [];
  let count = 0;
  root.traverse((object) => {
    if (!isMesh(object)) return;
    const id = elementOfObject(object) ?? `mesh-${count}`;
    count += 1;
    if (!object.geometry.getAttribute('position')?.count) return;
    for (const transform of transformsOf(object)) pieces.push({ mesh: object, id, transform });
  });
  return pieces;
}

/** Returns the world transform of a mesh. An instanced mesh has one for each instance. */
function transformsOf(mesh: Mesh): readonly Matrix4[] {
  const { isInstancedMesh, count, instanceMatrix } = mesh as Partial<InstancedMesh>;
  if (!isInstancedMesh || !instanceMatrix) return [mesh.matrixWorld];
  return Array.from({ length: count ?? 0 }, (_, at) =>
    new Matrix4().fromArray(instanceMatrix.array, at * 16).premultiply(mesh.matrixWorld),
  );
}
