import type { PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { arcEndAfter, ellipseArcPoints } from '../../../../shared/geometry/arcs';
import { type Bounds2, boundsContain, EMPTY_BOUNDS, extendBounds } from '../../../../shared/geometry/bounds';
import { polygonsOverlap, segmentCrossesRing } from '../../../../shared/geometry/overlap';
import { eachEdge, type Polygon, pointInRing } from '../../../../shared/geometry/rings';
import type { PlanDrawable, PlanScene } from '../../../plans/planTypes';
import { textBlockBox } from '../../../plans/scene/texts';

export type AreaMode = 'touch' | 'inside';

/** What an element covers of the plan, and the lines that it is drawn with. */
export interface HitGeometry {
  readonly covers: readonly Polygon[];
  readonly lines: readonly PlanRing[];
  readonly bounds: Bounds2;
}

type Geometries = ReadonlyMap<string, HitGeometry>;

/** What one element has in the scene, before it is known what of it counts. */
class Pieces {
  readonly hits: Polygon[] = [];
  readonly bands: Polygon[] = [];
  readonly fills: Polygon[] = [];
  readonly closed: PlanRing[] = [];
  readonly lines: PlanRing[] = [];
  readonly texts: Polygon[] = [];

  add(drawable: PlanDrawable): void {
    switch (drawable.kind) {
      case 'polygon':
        this.fills.push(drawable.rings);
        break;
      case 'path':
        (drawable.closed ? this.closed : this.lines).push(drawable.points);
        break;
      case 'edges':
        this.lines.push(...drawable.edges.map(({ a, b }) => [a, b]));
        break;
      case 'arc': {
        const { origin, radius, ratio, rotation, start, end } = drawable;
        this.lines.push(ellipseArcPoints(origin, radius, ratio, rotation, start, arcEndAfter(start, end)));
        break;
      }
      case 'text':
        this.texts.push([textBlockBox(drawable)]);
        break;
      case 'dot':
        break;
      default:
        drawable satisfies never;
    }
  }

  geometry(): HitGeometry {
    const { hits, bands, fills, closed, lines, texts } = this;
    const outlines = fills.length === 0 && closed.length > 0 ? [closed] : [];
    const drawn = hits.length > 0 ? hits : [...fills, ...outlines, ...texts];
    const covers = drawn.length + lines.length > 0 ? drawn : bands;
    const points = [...covers.flat(), ...lines];
    return { covers, lines, bounds: points.reduce(extendBounds, EMPTY_BOUNDS) };
  }
}

const known = new WeakMap<PlanScene['drawables'], Geometries>();

/** By GUID: made when first asked for, kept as long as the scene. */
export function hitGeometryOf({ drawables, hits }: PlanScene): Geometries {
  const kept = known.get(drawables);
  if (kept) return kept;
  const pieces = new Map<string, Pieces>();
  const piecesOf = (element: string) => {
    const found = pieces.get(element) ?? new Pieces();
    pieces.set(element, found);
    return found;
  };
  for (const { element, bands, rings } of hits) {
    const of = piecesOf(element);
    (bands ? of.bands : of.hits).push(rings);
  }
  for (const drawable of drawables) if (drawable.element) piecesOf(drawable.element).add(drawable);
  const made = new Map([...pieces].map(([element, of]) => [element, of.geometry()]));
  known.set(drawables, made);
  return made;
}

export const hasHitGeometry = (scene: PlanScene | null, id: string): boolean =>
  scene !== null && hitGeometryOf(scene).has(id);

/** What an area touches, or what lies wholly inside it. */
export function elementsInArea(scene: PlanScene, area: PlanRing, mode: AreaMode): string[] {
  if (area.length < 3) return [];
  const bounds = extendBounds(EMPTY_BOUNDS, area);
  const isTaken = mode === 'touch' ? touches : liesIn(area, bounds);
  return [...hitGeometryOf(scene)]
    .filter(([, geometry]) => overlap(geometry.bounds, bounds) && isTaken(geometry, area))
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
