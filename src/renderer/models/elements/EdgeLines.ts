import { BufferAttribute, BufferGeometry, LineSegments, type Material } from 'three';
import { eachInSlices, type SliceOptions } from '../eachInSlices';
import { EdgeFinder } from './EdgeFinder';
import type { MeshBucket } from './MeshBucket';
import { edgeLineMaterial } from './materials';
import type { SceneElement } from './SceneElement';

/** Beyond, the lines would take longer than a user waits. */
const MAX_TRIANGLES = 3_000_000;

export const isTooLargeForLines = (buckets: readonly MeshBucket[]): boolean =>
  buckets.reduce((sum, { fullIndex }) => sum + fullIndex.length, 0) / 3 > MAX_TRIANGLES;

/** The lines of all elements in one object; its index holds those that are shown. Null when there are none. */
export async function drawEdgeLines(
  buckets: readonly MeshBucket[],
  elements: readonly SceneElement[],
  options: SliceOptions,
): Promise<LineSegments | null> {
  if (isTooLargeForLines(buckets)) return null;
  const finder = new EdgeFinder();
  const outline = (element: SceneElement) => {
    element.edgeStart = finder.count;
    for (const part of element.parts) {
      const bucket = buckets[part.bucket];
      if (bucket && !isCutOut(bucket.material)) finder.find(bucket.positions, bucket.fullIndex, part);
    }
    if (element.curves) finder.addLines(element.curves);
    element.edgeCount = finder.count - element.edgeStart;
  };
  await eachInSlices(elements, outline, options);
  if (finder.count === 0) return null;

  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(finder.points, 3));
  geometry.setIndex(
    new BufferAttribute(
      new Uint32Array(finder.count).map((_, place) => place),
      1,
    ),
  );
  const lines = new LineSegments(geometry, edgeLineMaterial);
  lines.matrixAutoUpdate = false;
  lines.raycast = () => {};
  return lines;
}

/** Leaves and grilles are drawn by their picture; the lines would show the card that carries it. */
const isCutOut = ({ alphaTest }: Material) => alphaTest > 0;
