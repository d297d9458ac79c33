import type { PlanBox, PlanPoint, PlanPrimitive } from './plan';

/** Returns a box without height, or undefined if there are no points. */
function pointListBounds(points: readonly PlanPoint[]): PlanBox | undefined {
  if (points.length === 0) return undefined;
  let xMin = Infinity;
  let yMin = Infinity;
  let xMax = -Infinity;
  let yMax = -Infinity;
  for (const { x, y } of points) {
    xMin = Math.min(xMin, x);
    yMin = Math.min(yMin, y);
    xMax = Math.max(xMax, x);
    yMax = Math.max(yMax, y);
  }
  return { xMin, yMin, zMin: 0, xMax, yMax, zMax: 0 };
}

export function primitiveBounds(primitives: readonly PlanPrimitive[] | undefined): PlanBox | undefined {
  return pointListBounds(primitives?.flatMap(pointsOf) ?? []);
}

function pointsOf(primitive: PlanPrimitive): readonly PlanPoint[] {
  switch (primitive.k) {
    case 'line':
      return [primitive.a, primitive.b];
    case 'pline':
      return primitive.pts;
    case 'poly':
      return primitive.rings.flat();
    case 'text':
    case 'point':
      return [primitive.at];
    case 'arc': {
      const { o, r } = primitive;
      return [
        { x: o.x - r, y: o.y - r },
        { x: o.x + r, y: o.y + r },
      ];
    }
    case 'pict': {
      const { xMin, yMin, xMax, yMax } = primitive.box;
      return [
        { x: xMin, y: yMin },
        { x: xMax, y: yMax },
      ];
    }
  }
}
