import { BufferAttribute, BufferGeometry } from 'three';
import type { MeshBucket } from './MeshBucket';
import type { SceneElement } from './SceneElement';

/** Copies the triangles of some elements into a new geometry. */
export function sliceElements(
  buckets: readonly MeshBucket[],
  elements: readonly SceneElement[],
): BufferGeometry {
  const parts = elements.flatMap((element) => element.parts);
  const sum = (count: 'vertexCount' | 'indexCount') => parts.reduce((total, part) => total + part[count], 0);
  const positions = new Float32Array(sum('vertexCount') * 3);
  const normals = new Float32Array(positions.length);
  const index = new Uint32Array(sum('indexCount'));
  let vertex = 0;
  let corner = 0;
  for (const { bucket, vertexStart, vertexCount, indexStart, indexCount } of parts) {
    const source = buckets[bucket] as MeshBucket;
    const from = vertexStart * 3;
    const to = (vertexStart + vertexCount) * 3;
    positions.set(source.positions.subarray(from, to), vertex * 3);
    normals.set(source.normals.subarray(from, to), vertex * 3);
    for (let at = indexStart; at < indexStart + indexCount; at += 1) {
      index[corner] = (source.fullIndex[at] as number) - vertexStart + vertex;
      corner += 1;
    }
    vertex += vertexCount;
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(positions, 3));
  geometry.setAttribute('normal', new BufferAttribute(normals, 3));
  return geometry.setIndex(new BufferAttribute(index, 1));
}
