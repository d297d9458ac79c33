import { add, cross, dot, facesOf, type Life, type Line, type Solid, spanOf, unit, type Vec } from './solids';

const FOREVER = 1e6;

const lifeRecord = ({ from, takes, gone = FOREVER }: Life, eased: boolean) => [
  from,
  takes,
  gone,
  eased ? 1 : 0,
];

/**
 * Returns the vertex records of a solid for WebGL: one for each corner of its triangles. Triangles are split
 * until no edge is longer than `largest`.
 */
export function trianglesOf(solid: Solid, largest: number): readonly (readonly number[])[] {
  const { axis, life, tone } = solid;
  const faces = facesOf(solid);
  const corners = faces.flat();
  const middle = corners.reduce((sum, corner) => add(sum, corner, 1 / corners.length), [0, 0, 0] as Vec);
  const rest = [...axis, ...spanOf(corners, axis), ...lifeRecord(life, true), tone];
  return faces.flatMap((face) => {
    const [a, b, c] = face as readonly [Vec, Vec, Vec];
    const normal = unit(cross(add(b, a, -1), add(c, a, -1)));
    const out = add(a, middle, -1);
    const side = dot(normal, out) < 0 ? -1 : 1;
    const outward = normal.map((part) => part * side);
    const pieces = face
      .slice(2)
      .flatMap((end, i) => cut([a, face[i + 1] as Vec, end], tone < 0 ? 8 : largest));
    return pieces.flat().map((p) => [...p, ...outward, ...rest]);
  });
}

type Triangle = readonly [Vec, Vec, Vec];

/** Splits a triangle at its longest edge until no edge is longer than `longest`. */
function cut([a, b, c]: Triangle, longest: number): readonly Triangle[] {
  const [ab, bc, ca] = [add(b, a, -1), add(c, b, -1), add(a, c, -1)].map((side) => Math.hypot(...side)) as [
    number,
    number,
    number,
  ];
  if (ab < bc || ab < ca) return cut(bc < ca ? [c, a, b] : [b, c, a], longest);
  if (ab <= longest) return [[a, b, c]];
  const middle = add(a, add(b, a, -1), 0.5);
  return [...cut([a, middle, c], longest), ...cut([middle, b, c], longest)];
}

export function lineRecord({ a, b, axis, span, life, width, light, eased = false }: Line): readonly number[] {
  return [...a, ...b, ...axis, ...span, ...lifeRecord(life, eased), width, light];
}
