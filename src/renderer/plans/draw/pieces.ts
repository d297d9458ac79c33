import type { PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { EMPTY_BOUNDS, extendBounds } from '../../../shared/geometry/bounds';
import type { Bounds2, PlanDrawable, PlanHit, PlanScene, Segment } from '../planTypes';

/** A drawable, or a part of a large one, with its bounds and its cached path. */
export interface Piece {
  readonly element: string;
  readonly drawable: PlanDrawable;
  readonly bounds: Bounds2;
  /**
   * Origin of the path. Paths store single-precision numbers, which are too coarse for survey coordinates
   * millions of metres from the origin.
   */
  readonly base: PlanPoint;
  path(): Path2D;
}

/**
 * Grid in metres to which origins are rounded. Most of a plan shares one origin, and paths stay precise to a
 * tenth of a millimetre.
 */
const BASE_STEP = 1024;
/**
 * Maximum number of edges per piece. The joined outlines of a whole story are one drawable, and most of it is
 * off screen after zooming in.
 */
const MAX_EDGES = 200;

const piecesOfDrawable = new WeakMap<PlanDrawable, readonly Piece[]>();
const piecesOfList = new WeakMap<readonly PlanDrawable[], readonly Piece[]>();

export function piecesOf(drawables: readonly PlanDrawable[]): readonly Piece[] {
  let pieces = piecesOfList.get(drawables);
  if (!pieces) {
    const made: Piece[] = [];
    for (const drawable of drawables) {
      // Drawables that a patch didn't change keep their paths.
      let drawablePieces = piecesOfDrawable.get(drawable);
      if (!drawablePieces) {
        drawablePieces = makePieces(drawable);
        piecesOfDrawable.set(drawable, drawablePieces);
      }
      for (const piece of drawablePieces) made.push(piece);
    }
    pieces = made;
    piecesOfList.set(drawables, pieces);
  }
  return pieces;
}

function makePieces(drawable: PlanDrawable): readonly Piece[] {
  switch (drawable.kind) {
    case 'polygon':
      return [
        makePiece(drawable, drawable.rings.flat(), (pen) => {
          for (const ring of drawable.rings) pen.line(ring, true);
        }),
      ];
    case 'path':
      return drawable.points.length < 2
        ? []
        : [makePiece(drawable, drawable.points, (pen) => pen.line(drawable.points, drawable.closed))];
    case 'edges':
      return drawable.edges.length === 0
        ? []
        : splitEdges(drawable.edges).map((edges) =>
            makePiece(drawable, endsOf(edges), (pen) => {
              for (const { a, b } of edges) pen.line([a, b], false);
            }),
          );
    case 'arc': {
      const { origin, radius, ratio } = drawable;
      const reach = Math.max(radius, radius / (ratio || 1));
      return [
        makePiece(drawable, [
          { x: origin.x - reach, y: origin.y - reach },
          { x: origin.x + reach, y: origin.y + reach },
        ]),
      ];
    }
    case 'text':
      return [makePiece(drawable, [drawable.position])];
    case 'dot':
      return [makePiece(drawable, [drawable.at])];
  }
}

interface Pen {
  line(points: PlanRing, closed: boolean): void;
}

function makePiece(drawable: PlanDrawable, points: PlanRing, draw?: (pen: Pen) => void): Piece {
  const bounds = extendBounds(EMPTY_BOUNDS, points);
  const nearest = (value: number) => Math.round(value / BASE_STEP) * BASE_STEP;
  const base = { x: nearest(bounds.minX), y: nearest(bounds.minY) };
  let path: Path2D | undefined;
  return {
    element: drawable.element,
    drawable,
    bounds,
    base,
    path() {
      if (!path) {
        const made = new Path2D();
        draw?.({
          line(line, closed) {
            line.forEach(({ x, y }, at) => {
              if (at === 0) made.moveTo(x - base.x, y - base.y);
              else made.lineTo(x - base.x, y - base.y);
            });
            if (closed && line.length > 0) made.closePath();
          },
        });
        path = made;
      }
      return path;
    },
  };
}

function endsOf(edges: readonly Segment[]): PlanRing {
  const ends: PlanPoint[] = [];
  for (const { a, b } of edges) ends.push(a, b);
  return ends;
}

/** Splits the edges at the middle of the longer side until each part is small enough. */
function splitEdges(edges: readonly Segment[]): readonly (readonly Segment[])[] {
  if (edges.length <= MAX_EDGES) return [edges];
  const { minX, minY, maxX, maxY } = extendBounds(
    EMPTY_BOUNDS,
    edges.map(({ a }) => a),
  );
  const isWide = maxX - minX > maxY - minY;
  const middle = isWide ? (minX + maxX) / 2 : (minY + maxY) / 2;
  const before: Segment[] = [];
  const behind: Segment[] = [];
  for (const edge of edges) ((isWide ? edge.a.x : edge.a.y) < middle ? before : behind).push(edge);
  // All edges start at the same point, so they can't be split.
  if (before.length === 0) return [edges];
  return [...splitEdges(before), ...splitEdges(behind)];
}

const piecesOfElements = new WeakMap<object, ReadonlyMap<string, readonly Piece[]>>();
const hitsOfElements = new WeakMap<object, ReadonlyMap<string, readonly PlanHit[]>>();

export function piecesOfElement(scene: PlanScene, guid: string): readonly Piece[] {
  return byElement(piecesOfElements, piecesOf(scene.drawables)).get(guid) ?? [];
}

export function hitsOf(scene: PlanScene, guid: string): readonly PlanHit[] {
  return byElement(hitsOfElements, scene.hits).get(guid) ?? [];
}

function byElement<Entry extends { readonly element: string }>(
  cache: WeakMap<object, ReadonlyMap<string, readonly Entry[]>>,
  list: readonly Entry[],
): ReadonlyMap<string, readonly Entry[]> {
  const cached = cache.get(list);
  if (cached) return cached;
  const groups = new Map<string, Entry[]>();
  for (const entry of list) {
    const group = groups.get(entry.element);
    if (group) group.push(entry);
    else groups.set(entry.element, [entry]);
  }
  cache.set(list, groups);
  return groups;
}
