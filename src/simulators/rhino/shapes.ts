import type { RhinoPoint, RhinoSnapPoints } from '../../shared/cad/rhino/document';
import type { Ring } from '../geometry/points';
import type { Solid } from '../geometry/solids';
import { trianglesOf } from '../geometry/triangles';
import { combined, dot, type Matrix, minus, moved, unit } from './matrix';

/** Geometry of an object. Its matrix places it in the model. */
export type Shape = { readonly matrix: Matrix } & (
  | { readonly kind: 'point' }
  | { readonly kind: 'dot'; readonly text: string }
  | {
      readonly kind: 'curve';
      readonly points: readonly RhinoPoint[];
      /**
       * Centre of a circle or an arc. The points of such a curve only approximate it, and can't be snapped to
       * as corners.
       */
      readonly center?: RhinoPoint;
    }
  /** A prism that stands on the plane of its outline. */
  | {
      readonly kind: 'prism';
      readonly outline: Ring;
      readonly holes: readonly Ring[];
      readonly height: number;
    }
  | { readonly kind: 'sphere'; readonly radius: number }
  | { readonly kind: 'cone'; readonly radius: number; readonly height: number }
  | { readonly kind: 'instance'; readonly block: string }
);

/** Names of the shapes in Rhino. */
export const typeNames: Readonly<Record<Shape['kind'], readonly [type: string, description: string]>> = {
  point: ['Point', 'point'],
  dot: ['TextDot', 'text dot'],
  curve: ['Curve', 'curve'],
  prism: ['Brep', 'closed solid polysurface'],
  sphere: ['Mesh', 'closed mesh'],
  cone: ['Mesh', 'closed mesh'],
  instance: ['InstanceReference', 'block instance'],
};

export interface Drawing {
  /** Three corners for each triangle, counter-clockwise as seen from outside. */
  readonly triangles: readonly (readonly [RhinoPoint, RhinoPoint, RhinoPoint])[];
  readonly lines: readonly (readonly RhinoPoint[])[];
}

const EMPTY: Drawing = { triangles: [], lines: [] };
/**
 * Cosine of the largest angle between two sides that look like one smooth surface. The edge between such
 * sides isn't drawn.
 */
const SMOOTH = Math.cos((20 * Math.PI) / 180);

/**
 * Returns the triangles and lines of a shape in model coordinates. `blockShapes` returns the contents of a
 * block.
 */
export function drawingOf(shape: Shape, blockShapes: (id: string) => readonly Shape[]): Drawing {
  const local = localDrawing(shape, blockShapes);
  const place = (point: RhinoPoint) => moved(shape.matrix, point);
  return {
    triangles: local.triangles.map(([a, b, c]) => [place(a), place(b), place(c)] as const),
    lines: local.lines.map((line) => line.map(place)),
  };
}

function localDrawing(shape: Shape, blockShapes: (id: string) => readonly Shape[]): Drawing {
  switch (shape.kind) {
    case 'point':
    case 'dot':
      return EMPTY;
    case 'curve':
      return { triangles: [], lines: [shape.points] };
    case 'prism':
      return prism(shape);
    case 'sphere':
    case 'cone':
      return { triangles: turned(shape), lines: [] };
    case 'instance': {
      const parts = blockShapes(shape.block).map((part) => drawingOf(part, blockShapes));
      return {
        triangles: parts.flatMap(({ triangles }) => triangles),
        lines: parts.flatMap(({ lines }) => lines),
      };
    }
  }
}

function prism({ outline, holes, height }: Extract<Shape, { kind: 'prism' }>): Drawing {
  const solid: Solid = { kind: 'prism', surface: '', outline, holes, bottom: 0, top: height };
  const lines = [outline, ...holes].flatMap((ring) => {
    const at = (z: number) => [...ring, ...ring.slice(0, 1)].map(({ x, y }): RhinoPoint => [x, y, z]);
    const corners = ring.filter((corner, index) => {
      const before = ring.at(index - 1) ?? corner;
      const after = ring[(index + 1) % ring.length] ?? corner;
      const way = (a: typeof corner, b: typeof corner) => unit([b.x - a.x, b.y - a.y, 0]);
      return dot(way(before, corner), way(corner, after)) < SMOOTH;
    });
    return [
      at(0),
      at(height),
      ...corners.map(({ x, y }): readonly RhinoPoint[] => [
        [x, y, 0],
        [x, y, height],
      ]),
    ];
  });
  const triangles = trianglesOf(solid).map(([a, b, c]) => {
    const point = ({ x, y, z }: typeof a): RhinoPoint => [x, y, z];
    return [point(a), point(b), point(c)] as const;
  });
  return { triangles, lines };
}

const STEPS = 24;

/** Returns the surface of a profile that is rotated around the vertical axis. */
function turned(shape: Extract<Shape, { kind: 'sphere' | 'cone' }>): Drawing['triangles'] {
  const { radius } = shape;
  const profile =
    shape.kind === 'cone'
      ? [
          [0, 0],
          [radius, 0],
          [0, shape.height],
        ]
      : Array.from({ length: 13 }, (_, step) => {
          const angle = (step * Math.PI) / 12 - Math.PI / 2;
          return [radius * Math.cos(angle), radius * Math.sin(angle)];
        });
  const at = (step: number, [r = 0, z = 0]: readonly number[] = []): RhinoPoint => {
    const angle = (step * 2 * Math.PI) / STEPS;
    return [r * Math.cos(angle), r * Math.sin(angle), z];
  };
  return Array.from({ length: STEPS }, (_, step) =>
    profile.slice(1).flatMap((upper, index) => {
      const lower = profile[index];
      const a = at(step, lower);
      const b = at(step + 1, lower);
      const c = at(step + 1, upper);
      const d = at(step, upper);
      return [[a, b, c] as const, [a, c, d] as const];
    }),
  )
    .flat()
    .filter(([a, b, c]) => [a, b, c].every((p, place, all) => distance(p, all[(place + 1) % 3] ?? p) > 1e-9));
}

const distance = (a: RhinoPoint, b: RhinoPoint): number => Math.hypot(...minus(a, b));

export function boundsOf(shape: Shape, drawing: Drawing): readonly [RhinoPoint, RhinoPoint] {
  const points = [...drawing.triangles.flat(), ...drawing.lines.flat()];
  if (points.length === 0) points.push(moved(shape.matrix, [0, 0, 0]));
  const axis = (place: 0 | 1 | 2, choose: typeof Math.min, from: number) =>
    points.reduce((found, point) => choose(found, point[place]), from);
  const corner = (choose: typeof Math.min, from: number): RhinoPoint => [
    axis(0, choose, from),
    axis(1, choose, from),
    axis(2, choose, from),
  ];
  return [corner(Math.min, Infinity), corner(Math.max, -Infinity)];
}

/**
 * Returns the snap points of a shape: the ends and midpoints of its edges, and the centre of circles and
 * arcs.
 */
export function snapPointsOf(shape: Shape, { lines }: Drawing): RhinoSnapPoints['points'] {
  if (shape.kind === 'point' || shape.kind === 'dot') {
    return [{ kind: 'point', p: moved(shape.matrix, [0, 0, 0]) }];
  }
  const middle = (a: RhinoPoint, b: RhinoPoint): RhinoPoint => [
    (a[0] + b[0]) / 2,
    (a[1] + b[1]) / 2,
    (a[2] + b[2]) / 2,
  ];
  if (shape.kind === 'curve' && shape.center) {
    const [line = []] = lines;
    const first = line[0];
    const last = line.at(-1);
    const isClosed = first && last && distance(first, last) < 1e-6;
    const quarters = line.filter((_, index) => index % ((line.length - 1) / 4) === 0).slice(1);
    const center = { kind: 'center', p: moved(shape.matrix, shape.center) } as const;
    if (isClosed) return [center, ...quarters.map((p) => ({ kind: 'quad', p }) as const)];
    const half = line[Math.floor(line.length / 2)];
    return [
      center,
      ...[first, last].flatMap((p) => (p ? [{ kind: 'end', p } as const] : [])),
      ...(half ? [{ kind: 'mid', p: half } as const] : []),
    ];
  }
  const seen = new Set<string>();
  return lines.flatMap((line) =>
    line.flatMap((p, index) => {
      const next = line[index + 1];
      const points = [
        { kind: 'end', p } as const,
        ...(next ? [{ kind: 'mid', p: middle(p, next) } as const] : []),
      ];
      return points.filter((snap) => {
        const key = `${snap.kind} ${snap.p.map((value) => value.toFixed(3)).join()}`;
        return !seen.has(key) && seen.add(key);
      });
    }),
  );
}

/** Returns the point on the edges that is closest to the given one, or null if there are no edges. */
export function closestPoint(lines: Drawing['lines'], to: RhinoPoint): RhinoPoint | null {
  let best: RhinoPoint | null = null;
  let nearest = Infinity;
  for (const line of lines) {
    line.forEach((a, index) => {
      const b = line[index + 1] ?? a;
      const way = minus(b, a);
      const share = Math.min(1, Math.max(0, dot(minus(to, a), way) / (dot(way, way) || 1)));
      const at: RhinoPoint = [a[0] + way[0] * share, a[1] + way[1] * share, a[2] + way[2] * share];
      const away = distance(at, to);
      if (away < nearest) [best, nearest] = [at, away];
    });
  }
  return best;
}

export const transformed = (shape: Shape, matrix: Matrix): Shape => ({
  ...shape,
  matrix: combined(matrix, shape.matrix),
});
