import { type Box3, type Ray, type Raycaster, Vector3 } from 'three';
import type { MeshBucket } from './MeshBucket';
import type { SceneElement } from './SceneElement';

export interface PickHit {
  readonly id: string;
  /** Distance from the origin of the ray. */
  readonly distance: number;
}

const a = new Vector3();
const b = new Vector3();
const c = new Vector3();
const hit = new Vector3();

const TINY = 1e-300;

/**
 * Distance in metres by which a face must be nearer than one that was found before. In a plan, a wall that is
 * cut open shows its underside, and rounding may put the floor on which it stands a little higher.
 */
const MIN_STEP = 1e-4;

/**
 * Finds the nearest face between the near and far distances of the raycaster. Hidden elements and those that
 * `accepts` refuses are skipped.
 */
export function pickElement(
  buckets: readonly MeshBucket[],
  elements: readonly SceneElement[],
  { ray, near, far }: Raycaster,
  accepts: (id: string) => boolean = () => true,
): PickHit | null {
  const candidates: { readonly element: SceneElement; readonly entry: number }[] = [];
  const entryInto = boxEntry(ray);
  for (const element of elements) {
    const entry = element.visible ? entryInto(element.box) : -1;
    if (entry >= 0 && entry <= far && accepts(element.id)) candidates.push({ element, entry });
  }
  candidates.sort((one, other) => one.entry - other.entry);

  let best: PickHit | null = null;
  for (const { element, entry } of candidates) {
    if (best && entry > best.distance) break;
    for (const { bucket, indexStart, indexCount } of element.parts) {
      const { positions, fullIndex } = buckets[bucket] as MeshBucket;
      for (let corner = indexStart; corner < indexStart + indexCount; corner += 3) {
        a.fromArray(positions, (fullIndex[corner] as number) * 3);
        b.fromArray(positions, (fullIndex[corner + 1] as number) * 3);
        c.fromArray(positions, (fullIndex[corner + 2] as number) * 3);
        if (!ray.intersectTriangle(a, b, c, false, hit)) continue;
        const distance = hit.distanceTo(ray.origin);
        const isNearest = !best || distance < best.distance - MIN_STEP;
        if (distance >= near && distance <= far && isNearest) best = { id: element.id, distance };
      }
    }
  }
  return best;
}

/**
 * Returns a function that computes the distance along the ray at which it enters a box: 0 if the ray starts
 * inside, negative if it misses.
 */
function boxEntry({ origin, direction }: Ray): (box: Box3) => number {
  // A tiny number replaces zero, because a box that starts exactly at the ray's origin would otherwise result
  // in NaN.
  const perX = 1 / (direction.x || TINY);
  const perY = 1 / (direction.y || TINY);
  const perZ = 1 / (direction.z || TINY);
  return ({ min, max }) => {
    const x0 = (min.x - origin.x) * perX;
    const x1 = (max.x - origin.x) * perX;
    const y0 = (min.y - origin.y) * perY;
    const y1 = (max.y - origin.y) * perY;
    const z0 = (min.z - origin.z) * perZ;
    const z1 = (max.z - origin.z) * perZ;
    const from = Math.max(0, Math.min(x0, x1), Math.min(y0, y1), Math.min(z0, z1));
    const to = Math.min(Math.max(x0, x1), Math.max(y0, y1), Math.max(z0, z1));
    return from <= to ? from : -1;
  };
}
