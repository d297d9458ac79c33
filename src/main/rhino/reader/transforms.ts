import type { RhinoPoint } from '../../../shared/cad/rhino/document';
import type { RhinoModelFrame } from '../../../shared/cad/rhino/glb';
import { separateDistant } from '../../../shared/geometry/separateDistant';

/** The first three rows of a transformation matrix, in one list. */
export type Transform = readonly number[];

export const NO_TRANSFORM: Transform = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0];

/** Returns a transform that applies `inner` first and then `outer`. */
export function combined(outer: Transform, inner: Transform): Transform {
  // A shortcut for most objects, which aren't part of a block.
  if (inner === NO_TRANSFORM) return outer;
  const into = new Float64Array(12);
  for (const column of [0, 1, 2, 3]) {
    const point = [inner[column] ?? 0, inner[column + 4] ?? 0, inner[column + 8] ?? 0];
    for (const row of [0, 4, 8]) {
      const [a = 0, b = 0, c = 0, d = 0] = outer.slice(row, row + 4);
      into[row + column] =
        a * (point[0] ?? 0) + b * (point[1] ?? 0) + c * (point[2] ?? 0) + (column === 3 ? d : 0);
    }
  }
  return [...into];
}

/** Returns the transform from the model to the viewer, which differ in their axes, origin and units. */
export function toViewer({ scale, origin }: RhinoModelFrame): Transform {
  const [x, y, z] = origin;
  return [scale, 0, 0, -x * scale, 0, 0, scale, -z * scale, 0, -scale, 0, y * scale];
}

export const isMirrored = (transform: Transform): boolean => determinant(transform) < 0;

function determinant(transform: Transform): number {
  const [a = 0, b = 0, c = 0, , d = 0, e = 0, f = 0, , g = 0, h = 0, i = 0] = transform;
  return a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g);
}

/** Transforms points. `into` may be the same array as `points`. */
export function movePoints(
  transform: Transform,
  points: ArrayLike<number>,
  into: Float32Array | Float64Array,
  at = 0,
) {
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0, i = 0, j = 0, k = 0, l = 0] = transform;
  for (let index = 0; index < points.length; index += 3) {
    const x = points[index] ?? 0;
    const y = points[index + 1] ?? 0;
    const z = points[index + 2] ?? 0;
    into[at + index] = a * x + b * y + c * z + d;
    into[at + index + 1] = e * x + f * y + g * z + h;
    into[at + index + 2] = i * x + j * y + k * z + l;
  }
}

/** Transforms normals so that they stay perpendicular to their faces, and scales them to length 1. */
export function turnNormals(transform: Transform, normals: ArrayLike<number>, into: Float32Array, at = 0) {
  const [a = 0, b = 0, c = 0, , d = 0, e = 0, f = 0, , g = 0, h = 0, i = 0] = transform;
  const sign = Math.sign(determinant(transform)) || 1;
  const turned: Transform = [
    e * i - f * h,
    f * g - d * i,
    d * h - e * g,
    0,
    c * h - b * i,
    a * i - c * g,
    b * g - a * h,
    0,
    b * f - c * e,
    c * d - a * f,
    a * e - b * d,
    0,
  ].map((value) => value * sign);
  movePoints(turned, normals, into, at);
  for (let index = at; index < at + normals.length; index += 3) {
    const x = into[index] ?? 0;
    const y = into[index + 1] ?? 0;
    const z = into[index + 2] ?? 0;
    const length = Math.sqrt(x * x + y * y + z * z) || 1;
    into[index] = x / length;
    into[index + 1] = y / length;
    into[index + 2] = z / length;
  }
}

export type Bounds = readonly [min: RhinoPoint, max: RhinoPoint];

export const joinedBounds = (all: readonly (Bounds | null)[]): Bounds | null =>
  all.reduce<Bounds | null>((joined, bounds) => {
    if (!joined || !bounds) return joined ?? bounds;
    const pick = (choose: typeof Math.min, a: RhinoPoint, b: RhinoPoint): RhinoPoint => [
      choose(a[0], b[0]),
      choose(a[1], b[1]),
      choose(a[2], b[2]),
    ];
    return [pick(Math.min, joined[0], bounds[0]), pick(Math.max, joined[1], bounds[1])];
  }, null);

/** Returns the bounds of the transformed corners. */
export function movedBounds(transform: Transform, [min, max]: Bounds): Bounds | null {
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].map((corner): Bounds => {
    const from = [0, 1, 2].map((axis) => ((corner >> axis) & 1 ? max[axis] : min[axis]) ?? 0);
    const into = new Float64Array(3);
    movePoints(transform, from, into);
    const [x = 0, y = 0, z = 0] = into;
    return [
      [x, y, z],
      [x, y, z],
    ];
  });
  return joinedBounds(corners);
}

/**
 * Returns the box around a model without objects that were left far away, or null for an empty model. The
 * viewer's origin is the centre of this box. An object at the world's origin of a site model would otherwise
 * move it halfway there, where coordinates are too coarse.
 */
export function mainBounds(all: readonly (Bounds | null)[]): Bounds | null {
  const placed = all.flatMap((bounds) => {
    if (!bounds?.flat().every(Number.isFinite)) return [];
    const [min, max] = bounds.map(([x, y, z]) => ({ x, y, z }));
    return min && max ? [{ bounds, box: { min, max } }] : [];
  });
  return joinedBounds(separateDistant(placed).main.map(({ bounds }) => bounds));
}
