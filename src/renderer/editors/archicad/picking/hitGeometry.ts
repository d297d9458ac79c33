import type { PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { arcEndAfter, ellipseArcPoints } from '../../../../shared/geometry/arcs';
import { type Bounds2, boundsContain, EMPTY_BOUNDS, extendBounds } from '../../../../shared/geometry/bounds';
import { polygonsOverlap, segmentCrossesRing } from '../../../../shared/geometry/overlap';
import { eachEdge, type Polygon, pointInRing } from '../../../../shared/geometry/rings';
import type { PlanDrawable, PlanScene } from '../../../plans/planTypes';
import { textBlockBox } from '../../../plans/scene/texts';

export type AreaMode = 'touch' | 'inside';

/** The area that an element covers in the plan, and the lines with which it is drawn. */
export interface HitGeometry {
  readonly covers: readonly Polygon[];
  readonly lines: readonly PlanRing[];
  readonly bounds: Bounds2;
}

type Geometries = ReadonlyMap<string, HitGeometry>;

/** All pieces of an element in the scene, before the relevant ones are selected. */
interface Pieces {
  readonly hits: Polygon[];
  readonly bands: Polygon[];
  readonly drawables: PlanDrawable[];
}

function geometryOf({ hits, bands, drawables }: Pieces): HitGeometry {
  const lines = drawables.flatMap(linesOf);
  // Drawn shapes are only used if the element has no hit areas. Most elements have them.
  const drawn = hits.length > 0 ? hits : coversOf(drawables);
  const covers = drawn.length + lines.length > 0 ? drawn : bands;
  let bounds = EMPTY_BOUNDS;
  for (const rings of covers) for (const ring of rings) bounds = extendBounds(bounds, ring);
  for (const line of lines) bounds = extendBounds(bounds, line);
  return { covers, lines, bounds };
}

function linesOf(drawable: PlanDrawable): readonly PlanRing[] {
  switch (drawable.kind) {
    case 'path':
      return drawable.closed ? [] : [drawable.points];
    case 'edges':
      return drawable.edges.map(({ a, b }) => [a, b]);
    case 'arc': {
      const { origin, radius, ratio, rotation, start, end } = drawable;
      return [ellipseArcPoints(origin, radius, ratio, rotation, start, arcEndAfter(start, end))];
    }
    default:
      return [];
  }
}

function coversOf(drawables: readonly PlanDrawable[]): readonly Polygon[] {
  const fills: Polygon[] = [];
  const closed: PlanRing[] = [];
  const texts: Polygon[] = [];
  for (const drawable of drawables) {
    if (drawable.kind === 'polygon') fills.push(drawable.rings);
    else if (drawable.kind === 'path' && drawable.closed) closed.push(drawable.points);
    else if (drawable.kind === 'text') texts.push([textBlockBox(drawable)]);
  }
  return [...fills, ...(fills.length === 0 && closed.length > 0 ? [closed] : []), ...texts];
}

const known = new WeakMap<PlanScene['drawables'], Geometries>();

/**
 * Returns the hit geometry of all elements, keyed by GUID. It is created on first use and kept as long as the
 * scene.
 */
export function hitGeometryOf({ drawables, hits }: PlanScene): Geometries {
  const kept = known.get(drawables);
  if (kept) return kept;
  const pieces = new Map<string, Pieces>();
  const piecesOf = (element: string) => {
    let found = pieces.get(element);
    if (!found) {
      found = { hits: [], bands: [], drawables: [] };
      pieces.set(element, found);
    }
    return found;
  };
  for (const { element, bands, rings } of hits) {
    const of = piecesOf(element);
    (bands ? of.bands : of.hits).push(rings);
  }
  for (const drawable of drawables) {
    if (drawable.element) piecesOf(drawable.element).drawables.push(drawable);
  }
  const geometries = new Map([...pieces].map(([element, of]) => [element, geometryOf(of)]));
  known.set(drawables, geometries);
  return geometries;
}

/** Returns the elements that an area touches, or those that lie entirely inside it. */
export function elementsInArea(scene: PlanScene, area: PlanRing, mode: AreaMode): string[] {
  if (area.length < 3) return [];
  const bounds = extendBounds(EMPTY_BOUNDS, area);
  const isSelected = mode === 'touch' ? touches : liesIn(area, bounds);
  return [...hitGeometryOf(scene)]
    .filter(([, geometry]) => overlap(geometry.bounds, bounds) && isSelected(geometry, area))
    .map(([element]) => element);
}

const overlap = (a: Bounds2, b: Bounds2): boolean =>
  a.minX <= b.maxX && a.maxX >= b.minX && a.minY <= b.maxY && a.maxY >= b.minY;

function touches({ covers, lines }: HitGeometry, area: PlanRing): boolean {
  return (
    covers.some((cover) => polygonsOverlap(cover, area)) ||
    lines.some((line) => line.some((point) => pointInRing(point, area)) || lineCrosses(line, area))
  );
}

function liesIn(area: PlanRing, bounds: Bounds2): (geometry: HitGeometry) => boolean {
  const isConvex = isConvexRing(area);
  return ({ covers, lines, bounds: own }) => {
    const { minX, minY, maxX, maxY } = own;
    if (!boundsContain(bounds, { x: minX, y: minY }) || !boundsContain(bounds, { x: maxX, y: maxY }))
      return false;
    const rings = covers.flat();
    if (![...rings, ...lines].every((points) => points.every((point) => pointInRing(point, area))))
      return false;
    if (isConvex) return true;
    return !rings.some((ring) => ringCrosses(ring, area)) && !lines.some((line) => lineCrosses(line, area));
  };
}

function lineCrosses(line: PlanRing, area: PlanRing): boolean {
  let from: PlanPoint | undefined;
  for (const to of line) {
    if (from && segmentCrossesRing(from, to, area)) return true;
    from = to;
  }
  return false;
}

const ringCrosses = (ring: PlanRing, area: PlanRing): boolean =>
  lineCrosses([...ring, ...ring.slice(0, 1)], area);

function isConvexRing(ring: PlanRing): boolean {
  const edges: PlanPoint[] = [];
  eachEdge(ring, (a, b) => {
    if (a.x !== b.x || a.y !== b.y) edges.push({ x: b.x - a.x, y: b.y - a.y });
  });
  const turns = edges.map((edge, at) => {
    const next = edges[(at + 1) % edges.length] ?? edge;
    return edge.x * next.y - edge.y * next.x;
  });
  return turns.every((turn) => turn >= 0) || turns.every((turn) => turn <= 0);
}
