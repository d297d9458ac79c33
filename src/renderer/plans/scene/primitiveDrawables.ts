import type { PlanElement, PlanPoint, PlanPrimitive, PlanRing } from '../../../shared/cad/plan';
import { arcEndAfter, ellipseArcPoints, expandArcs, strokeBands } from '../../../shared/geometry/arcs';
import type { MillimetreFactor, PlanBucket, PlanStyleMaps } from '../planTypes';
import type { ElementDrawing } from './ElementDrawing';
import { penFill, solidFill } from './fills';
import { boxRing } from './outlines';
import { GREY, LIGHT_GREY } from './styles';
import { LINE_HEIGHT, splitLines, textAnchorOf, textBlockCorners } from './texts';

/** Distance in millimetres on paper within which a line can be selected. */
export const HALF_BAND_MM = 1.5;
const MIN_TEXT_MM = 0.5;

/** Types that consist of lines. Their lines can be selected even if their texts can be, too. */
const LINEAR_TYPES: ReadonlySet<string> = new Set([
  'Dimension',
  'LinearDimension',
  'LevelDimension',
  'RadialDimension',
  'AngleDimension',
  'Label',
]);

function bucketsFor(type: string): { areas: PlanBucket; lines: PlanBucket } {
  switch (type) {
    case 'Zone':
      return { areas: 'zones', lines: 'stamps' };
    case 'Door':
    case 'Window':
    case 'Skylight':
      return { areas: 'openings', lines: 'openings' };
    default:
      return { areas: 'annotations', lines: 'annotations' };
  }
}

/** Draws an element as the CAD program has drawn it. */
export function primitiveDrawables(
  into: ElementDrawing,
  element: PlanElement,
  primitives: readonly PlanPrimitive[],
  mmToMetres: MillimetreFactor,
  maps: PlanStyleMaps,
): void {
  const buckets = bucketsFor(element.type);
  const areas: PlanRing[] = [];
  const strokes: PlanRing[] = [];
  for (const primitive of primitives) {
    switch (primitive.k) {
      case 'poly':
        areas.push(...drawArea(into, buckets, primitive, mmToMetres, maps));
        break;
      case 'text':
        areas.push(drawText(into, buckets.lines, primitive, mmToMetres, maps));
        break;
      case 'pict': {
        const frame = boxRing(primitive.box);
        into.outlines(buckets.lines, [frame], { color: LIGHT_GREY, weight: 0.13 });
        areas.push(frame);
        break;
      }
      case 'point':
        strokes.push([primitive.at, { x: primitive.at.x + 0.2 * mmToMetres, y: primitive.at.y }]);
        break;
      default:
        strokes.push(drawStroke(into, buckets.lines, primitive, mmToMetres, maps));
    }
  }
  into.hit(areas);
  if (areas.length === 0 || LINEAR_TYPES.has(element.type)) {
    into.hit(
      strokes.flatMap((stroke) => strokeBands(stroke, HALF_BAND_MM * mmToMetres)),
      true,
    );
  }
}

type Primitive<Kind extends PlanPrimitive['k']> = Extract<PlanPrimitive, { k: Kind }>;

function strokeOf({ pen, lt }: { pen: number; lt?: string }, mmToMetres: number, maps: PlanStyleMaps) {
  return { color: maps.penColor(pen), weight: maps.penWeight(pen), dash: maps.lineDash(lt, mmToMetres) };
}

/** Draws an area and returns the rings in which it can be selected. */
function drawArea(
  into: ElementDrawing,
  buckets: { readonly areas: PlanBucket; readonly lines: PlanBucket },
  { rings: corners, arcs, fill, solid, contour, pen, lt }: Primitive<'poly'>,
  mmToMetres: MillimetreFactor,
  maps: PlanStyleMaps,
): PlanRing[] {
  const rings = corners
    .map((ring, at) => expandArcs(ring, arcs?.[at], true))
    .filter(({ length }) => length >= 2);
  if (rings.length === 0) return [];
  if (fill) {
    const spec = penFill(maps, fill.fill, fill.rgb ?? maps.penColor(fill.pen), fill.background);
    const { opacity = 1, backgroundRgb = spec.background } = fill;
    const alpha = spec.alpha * Math.min(1, opacity);
    into.polygon(buckets.areas, rings, { ...spec, background: backgroundRgb, alpha });
  } else if (solid) {
    into.polygon(buckets.areas, rings, solidFill(solid.rgb ?? maps.penColor(solid.pen, GREY)));
  }
  if (contour) into.outlines(buckets.lines, rings, strokeOf({ pen, lt }, mmToMetres, maps));
  return rings.filter(({ length }) => length >= 3);
}

/** Draws a line and returns the points along which it can be selected. */
function drawStroke(
  into: ElementDrawing,
  bucket: PlanBucket,
  primitive: Primitive<'line' | 'pline' | 'arc'>,
  mmToMetres: MillimetreFactor,
  maps: PlanStyleMaps,
): PlanRing {
  const stroke = strokeOf(primitive, mmToMetres, maps);
  if (primitive.k !== 'arc') {
    const line =
      primitive.k === 'line' ? [primitive.a, primitive.b] : expandArcs(primitive.pts, primitive.arcs, false);
    into.path(bucket, line, stroke);
    return line;
  }
  const { o: origin, r: radius, ratio, angle: rotation, whole, b0, b1 } = primitive;
  const [start, end] = whole ? [0, 2 * Math.PI] : [b0, arcEndAfter(b0, b1)];
  into.arc(bucket, { origin, radius, ratio, rotation, start, end }, stroke);
  return ellipseArcPoints(origin, radius, ratio, rotation, start, end);
}

function drawText(
  into: ElementDrawing,
  bucket: PlanBucket,
  { at, text, mm, angle, anchor: anchorName, pen }: Primitive<'text'>,
  mmToMetres: MillimetreFactor,
  maps: PlanStyleMaps,
): PlanPoint[] {
  const size = Math.max(mm, MIN_TEXT_MM) * mmToMetres;
  const lines = splitLines(text);
  const { align, anchor, bottom } = textAnchorOf(anchorName);
  const up = bottom ? lines.length * size * LINE_HEIGHT : 0;
  const position = { x: at.x - Math.sin(angle) * up, y: at.y + Math.cos(angle) * up };
  const sized = lines.map((line) => ({ text: line, size }));
  into.text(bucket, position, sized, { angle, color: maps.penColor(pen), align, anchor });
  return textBlockCorners(position, lines, size, align, anchor, angle);
}
