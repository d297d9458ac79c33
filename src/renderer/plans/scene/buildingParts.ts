import type { PlanElement, PlanPoint, PlanRing, WallBlock } from '../../../shared/cad/plan';
import { segmentNormal, strokeBands } from '../../../shared/geometry/arcs';
import { mergedOutlineEdges } from '../../../shared/geometry/mergedOutlineEdges';
import { circlePolygon, orientedRectangle, pointDistance } from '../../../shared/geometry/rings';
import type { PlanClass, PlanStyleMaps } from '../planTypes';
import type { ElementDrawing } from './ElementDrawing';
import { coverFillOf, solidFill } from './fills';
import { BLACK, contourOf, GREY, OVERHEAD_DASH } from './styles';

const GRID_DASH = [1.2, 0.3, 0.15, 0.3] as const;
const GRID_BUBBLE = 0.35;
/** Distance in metres to each side of a line within which it can be selected. */
const HALF_BAND = 0.15;

/** Draws the upward faces of a morph, merged into one shape. */
export function morphDrawables(
  into: ElementDrawing,
  { guid }: PlanElement,
  morph: NonNullable<PlanElement['morph']>,
  planClass: PlanClass,
  maps: PlanStyleMaps,
): void {
  const { top, fill, overheadPen, cutPen, uncutPen } = morph;
  into.hit(top);
  const [bucket, pen] = (
    {
      overhead: ['overhead', overheadPen],
      cut: ['cutFills', cutPen],
      below: ['below', uncutPen],
    } as const
  )[planClass];
  if (fill) into.polygon(bucket, top, coverFillOf(fill, maps), { rule: 'nonzero' });
  const edges = mergedOutlineEdges(top.map((ring) => ({ ring, group: guid })));
  if (edges.length === 0) return;
  into.edges(
    bucket,
    edges.map(({ a, b }) => ({ a, b })),
    { color: maps.penColor(pen, GREY), weight: maps.penWeight(pen, planClass === 'cut' ? 0.35 : 0.13) },
  );
}

export function railingDrawables(
  into: ElementDrawing,
  element: PlanElement,
  { path, closed }: NonNullable<PlanElement['railing']>,
  planClass: PlanClass,
  maps: PlanStyleMaps,
): void {
  const [first] = path;
  if (!first || path.length < 2) return;
  const line = closed ? [...path, first] : path;
  const isOverhead = planClass === 'overhead';
  const { color } = contourOf(element, maps);
  const stroke = { color, weight: 0.13, dash: isOverhead ? OVERHEAD_DASH : undefined };
  for (const distance of [0.025, -0.025]) {
    into.path(isOverhead ? 'overhead' : 'below', offsetPolyline(line, distance), stroke);
  }
  into.hit(strokeBands(line, HALF_BAND));
}

/**
 * Returns a parallel line, to the left for a positive distance. At corners it keeps the distance to both
 * segments.
 */
function offsetPolyline(points: PlanRing, distance: number): PlanPoint[] {
  const normals = points.slice(1).map((b, at) => segmentNormal(points[at] ?? b, b));
  return points.map((point, at) => {
    const after = normals[at] ?? normals.at(-1) ?? { x: 0, y: 0 };
    const before = normals[at - 1] ?? after;
    const x = before.x + after.x;
    const y = before.y + after.y;
    const length = Math.hypot(x, y) || 1;
    const bisector = { x: x / length, y: y / length };
    const mitreLength = distance / (bisector.x * after.x + bisector.y * after.y || 1);
    return { x: point.x + bisector.x * mitreLength, y: point.y + bisector.y * mitreLength };
  });
}

/** Draws two panes of glass with the mullions between them. */
export function curtainWallDrawables(
  into: ElementDrawing,
  wall: WallBlock,
  { mullions = [], gridT = [] }: NonNullable<WallBlock['curtain']>,
): void {
  const { a, b, width, left = width / 2, right = width / 2 } = wall;
  const normal = segmentNormal(a, b);
  const centre = (left - right) / 2;
  const at = (share: number, aside: number): PlanPoint => ({
    x: a.x + (b.x - a.x) * share + normal.x * aside,
    y: a.y + (b.y - a.y) * share + normal.y * aside,
  });
  const halfGap = Math.max(0.01, Math.min(width / 2, 0.04));
  const stroke = { color: BLACK, weight: 0.13 };
  for (const aside of [centre + halfGap, centre - halfGap]) {
    into.path('cutLines', [at(0, aside), at(1, aside)], stroke);
  }
  const angle = Math.atan2(b.y - a.y, b.x - a.x);
  const rings =
    mullions.length > 0
      ? mullions
      : gridT.map((share) => orientedRectangle(at(share, centre), 0.06, Math.max(0.06, width), angle));
  for (const ring of rings) into.polygon('cutFills', [ring], solidFill(GREY));
  into.outlines('cutLines', rings, stroke);
}

/** Draws a grid line of the building, with its name in a bubble at the end. */
export function gridDrawables(into: ElementDrawing, element: PlanElement, maps: PlanStyleMaps): void {
  const { symbol, pens, label } = element;
  if (!symbol?.length) return;
  const color = maps.penColor(pens?.contour, GREY);
  into.symbol('annotations', symbol, { color, weight: 0.13, dash: GRID_DASH });
  const hits: PlanRing[] = symbol.flatMap(({ points }) => strokeBands(points, HALF_BAND));
  if (label) {
    const [first, second = first] = symbol[0]?.points ?? [];
    const centre = beyond(second ?? label.position, label.position, GRID_BUBBLE);
    into.arc('annotations', { origin: centre, radius: GRID_BUBBLE }, { color, weight: 0.13 });
    const line = { text: label.text, size: 0.32, bold: true };
    into.text('annotations', centre, [line], { angle: 0, color: BLACK, align: 'center' });
    hits.push(circlePolygon(centre, GRID_BUBBLE, 16));
  }
  into.hit(hits);
}

/** Returns the point that lies past `through` by `distance`, on the line from `from`. */
function beyond(from: PlanPoint, through: PlanPoint, distance: number): PlanPoint {
  const length = pointDistance(from, through) || 1;
  return {
    x: through.x + ((through.x - from.x) / length) * distance,
    y: through.y + ((through.y - from.y) / length) * distance,
  };
}
