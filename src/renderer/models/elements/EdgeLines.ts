import { BufferAttribute, BufferGeometry, LineSegments, type Material } from 'three';
import { eachInSlices, type SliceOptions } from '../eachInSlices';
import { EdgeFinder } from './EdgeFinder';
import type { MeshBucket } from './MeshBucket';
import { edgeLineMaterial } from './materials';
import type { SceneElement } from './SceneElement';

/**
 * Maximum number of triangles for which edge lines are computed. Larger models would keep the user waiting
 * too long.
 */
const MAX_TRIANGLES = 3_000_000;

export const isTooLargeForLines = (buckets: readonly MeshBucket[]): boolean =>
  buckets.reduce((sum, { fullIndex }) => sum + fullIndex.length, 0) / 3 > MAX_TRIANGLES;

/**
 * Draws the edge lines of all elements as one object, whose index holds the lines that are shown. Returns
 * null if the model has no lines or is too large for them.
 */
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

/**
 * Whether the texture of a material cuts out its shape, as for leaves and grilles. Lines would show the flat
 * card behind the texture.
 */
const isCutOut = ({ alphaTest }: Material) => alphaTest > 0;
