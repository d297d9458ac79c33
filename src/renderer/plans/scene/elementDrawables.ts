import type { PlanElement, PlanPoint, PlanRing, Rgb } from '../../../shared/cad/plan';
import { arcEndAfter, ellipseArcPoints, expandArcs, strokeBands } from '../../../shared/geometry/arcs';
import { EMPTY_BOUNDS, extendBounds } from '../../../shared/geometry/bounds';
import { areaWithoutHoles, ringCentroid } from '../../../shared/geometry/rings';
import { areaText } from '../../kit/text/typedNumber';
import type { MillimetreFactor, PlanBucket, PlanClass, PlanStyleMaps, TextLine } from '../planTypes';
import { curtainWallDrawables, gridDrawables, morphDrawables, railingDrawables } from './buildingParts';
import type { ElementDrawing } from './ElementDrawing';
import { compositeFillOf, coverFillOf, cutFillOf, penFill, shadeOfId, solidFill } from './fills';
import { areaRings, boxRing, outlineRingsOf } from './outlines';
import { HALF_BAND_MM } from './primitiveDrawables';
import { revitStairDrawables } from './revitStairs';
import { BLACK, contourOf, GREY, OVERHEAD_DASH, type StrokeStyle } from './styles';
import { splitLines, textBlockCorners } from './texts';

const SPACE_DASH = [0.25, 0.12] as const;
const SPACE_FILL: Rgb = [0.9, 0.97, 0.97];
const SPACE_LINE: Rgb = [0.1, 0.5, 0.55];
const CEILING_FILL: Rgb = [0.93, 0.93, 0.95];
const LABEL_SIZE = 0.18;

/** Types with a visible surface. Their edges are drawn solid even above the cutting plane. */
const SHEETS: ReadonlySet<string> = new Set(['Slab', 'Roof', 'Mesh', 'Morph', 'Shell']);

export interface ElementSetting {
  readonly planClass: PlanClass;
  readonly maps: PlanStyleMaps;
  readonly mmToMetres: MillimetreFactor;
  /** Whether a tag on the story names the element. A tagged zone needs no stamp. */
  readonly tagged: boolean;
}

/** Draws an element from the type-specific data in the document. */
export function elementDrawables(into: ElementDrawing, element: PlanElement, setting: ElementSetting): void {
  const { planClass, maps, mmToMetres } = setting;
  const inPen = ({ pen, lineType }: { readonly pen?: number; readonly lineType?: string }): StrokeStyle => ({
    color: maps.penColor(pen),
    weight: maps.penWeight(pen),
    dash: maps.lineDash(lineType, mmToMetres),
  });
  const hitAlong = (points: PlanRing) => into.hit(strokeBands(points, HALF_BAND_MM * mmToMetres), true);
  const { line, arc, polyline, text, label, box, hatch } = element;
  switch (element.type) {
    case 'Zone':
      zoneDrawables(into, element, setting);
      return;
    case 'Line':
      if (line) {
        into.path('annotations', [line.begin, line.end], inPen(line));
        hitAlong([line.begin, line.end]);
      }
      return;
    case 'Arc':
    case 'Circle':
      if (arc) {
        const { origin, radius, ratio, angle: rotation, begAngle: start, endAngle } = arc;
        const end = arcEndAfter(start, endAngle);
        into.arc('annotations', { origin, radius, ratio, rotation, start, end }, inPen(arc));
        hitAlong(ellipseArcPoints(origin, radius, ratio, rotation, start, end));
      }
      return;
    case 'PolyLine':
      if (polyline) {
        const points = expandArcs(polyline.points, polyline.arcs, false);
        into.path('annotations', points, inPen(polyline));
        hitAlong(points);
      }
      return;
    case 'Text':
      if (text?.text) {
        const lines = linesOf(text.text, text.height > 0 ? text.height * 0.1 : 0.2);
        const { angle, pen } = text;
        into.text('annotations', text.position, lines, { angle, color: maps.penColor(pen), align: 'left' });
        const isMeasured = box && box.xMax > box.xMin && box.yMax > box.yMin;
        into.hit([isMeasured ? boxRing(box) : textCorners(text.position, lines, angle)]);
      }
      return;
    case 'Label':
      if (label) {
        const place = { angle: 0, color: maps.penColor(label.pen), align: 'left' } as const;
        const lines = linesOf(label.text, LABEL_SIZE);
        into.text('annotations', label.position, lines, place);
        into.hit([textCorners(label.position, lines, 0)]);
      }
      return;
    case 'Grid':
      gridDrawables(into, element, maps);
      return;
    case 'Hatch':
      if (hatch) hatchDrawables(into, element, hatch, maps);
      return;
    case 'Stair':
      if (element.revitStair) revitStairDrawables(into, element, element.revitStair, planClass, maps);
      else solidDrawables(into, element, setting);
      return;
    case 'Railing':
      if (element.railing) railingDrawables(into, element, element.railing, planClass, maps);
      else solidDrawables(into, element, setting);
      return;
    default:
      solidDrawables(into, element, setting);
  }
}

function linesOf(text: string, size: number): TextLine[] {
  return splitLines(text).map((line) => ({ text: line, size }));
}

const textCorners = (position: PlanPoint, lines: readonly TextLine[], angle: number): PlanRing =>
  textBlockCorners(
    position,
    lines.map(({ text }) => text),
    lines[0]?.size ?? 0,
    'left',
    'top',
    angle,
  );

function zoneDrawables(into: ElementDrawing, element: PlanElement, setting: ElementSetting): void {
  const { zone, fillColor } = element;
  const rings = zone ? areaRings(zone) : [];
  const [outline, ...holes] = rings;
  if (!zone || !outline) return;

  const isSpace = zone.category === 'revit:space';
  const color = fillColor ?? (isSpace ? SPACE_FILL : setting.maps.zoneColor(zone.category));
  into.polygon('zones', rings, solidFill(color, isSpace && element.hiddenInView ? 0.45 : 1));
  // An outline in the colour of the fill would be a bright line on dark paper.
  if (isSpace) into.outlines('zones', rings, { color: SPACE_LINE, weight: 0.13, dash: SPACE_DASH });
  into.hit(rings);
  if (setting.tagged) return;

  const { stamp, stampAngle: angle, name, number } = zone;
  const isPlaced = stamp.x !== 0 || stamp.y !== 0;
  const lines: TextLine[] = isSpace
    ? [{ text: name || 'Space', size: 0.18, bold: true }]
    : [{ text: name || 'Zone', size: 0.2, bold: true }];
  if (number) lines.push({ text: number, size: isSpace ? 0.15 : 0.16 });
  if (!isSpace) lines.push({ text: areaText(areaWithoutHoles(outline, holes)), size: 0.16 });
  into.text('stamps', isPlaced ? stamp : ringCentroid(outline), lines, {
    angle,
    color: isSpace && !fillColor ? SPACE_LINE : BLACK,
    align: 'center',
  });
}

function hatchDrawables(
  into: ElementDrawing,
  element: PlanElement,
  hatch: NonNullable<PlanElement['hatch']>,
  maps: PlanStyleMaps,
): void {
  const rings = areaRings(hatch);
  if (rings.length === 0) return;
  const shade = shadeOfId(element.id);
  const fill = penFill(maps, hatch.fill, maps.penColor(hatch.foreground), hatch.background);
  into.polygon('below', rings, fill, { shade });
  const pen = { color: maps.penColor(hatch.contour), weight: maps.penWeight(hatch.contour) };
  into.outlines('below', rings, pen, shade);
  into.hit(rings);
}

/** Draws an element with a body, depending on its position relative to the cutting plane. */
function solidDrawables(into: ElementDrawing, element: PlanElement, setting: ElementSetting): void {
  const { planClass, maps } = setting;
  if (element.morph?.top.length) {
    morphDrawables(into, element, element.morph, planClass, maps);
    return;
  }
  const rings = outlineRingsOf(element);
  if (rings.length === 0) return;
  into.hit(rings);
  const contour = contourOf(element, maps);

  if (element.mep?.vertical) {
    into.outlines('below', rings, contour);
    for (const ring of rings) {
      const { minX, minY, maxX, maxY } = extendBounds(EMPTY_BOUNDS, ring);
      const diagonal = [
        { x: minX, y: minY },
        { x: maxX, y: maxY },
      ];
      into.path('below', diagonal, contour);
    }
  } else if (planClass === 'cut') {
    if (element.type === 'Wall' && element.wall?.curtain) {
      curtainWallDrawables(into, element.wall, element.wall.curtain);
    } else cutDrawables(into, element, rings, maps);
  } else if (planClass === 'overhead') {
    const isSheet = SHEETS.has(element.type);
    if (isSheet) coverDrawables(into, element, rings, 'overhead', maps);
    const dash = isSheet ? undefined : OVERHEAD_DASH;
    into.outlines('overhead', rings, { color: GREY, weight: 0.13, dash });
  } else seenDrawables(into, element, rings, contour, maps);
}

function coverDrawables(
  into: ElementDrawing,
  element: PlanElement,
  rings: readonly PlanRing[],
  bucket: PlanBucket,
  maps: PlanStyleMaps,
): void {
  const fill = element.slab?.floorFill;
  if (fill) into.polygon(bucket, rings, coverFillOf(fill, maps));
}

function seenDrawables(
  into: ElementDrawing,
  element: PlanElement,
  rings: readonly PlanRing[],
  contour: StrokeStyle,
  maps: PlanStyleMaps,
): void {
  const { type, object, symbol } = element;
  if (type === 'Ceiling') {
    into.polygon('below', rings, solidFill(CEILING_FILL));
    into.outlines('below', rings, { ...contour, color: GREY });
    return;
  }
  coverDrawables(into, element, rings, 'below', maps);
  const isFloor = type === 'Slab' || type === 'Roof' || type === 'Mesh';
  const color = object ? maps.penColor(object.pen, contour.color) : isFloor ? GREY : contour.color;
  if (symbol?.length) {
    into.symbol('below', symbol, { ...contour, color });
    return;
  }
  into.outlines('below', rings, { ...contour, color });
  baseLineDrawables(into, element, 'below', contour);
}

/**
 * Draws the fills of cut areas. The scene draws their outlines, because it merges areas of the same material.
 */
function cutDrawables(
  into: ElementDrawing,
  element: PlanElement,
  rings: readonly PlanRing[],
  maps: PlanStyleMaps,
): void {
  const { composite, material, guid, fillColor } = element;
  const group = composite ? guid : (material ?? `-${guid}`);
  for (const ring of rings) {
    if (ring.length < 3) continue;
    const ownFill = composite ? compositeFillOf(element, ring, maps) : cutFillOf(element, maps);
    const fill = fillColor ? solidFill(fillColor) : ownFill;
    into.polygon('cutFills', [ring], fill);
    into.cut(ring, composite ? `${group}:${fill.pattern ?? fill.color.join(',')}` : group);
  }
  baseLineDrawables(into, element, 'openings', contourOf(element, maps));
}

function baseLineDrawables(
  into: ElementDrawing,
  { stair }: PlanElement,
  bucket: PlanBucket,
  contour: StrokeStyle,
): void {
  if (stair && stair.baseLine.length >= 2) into.path(bucket, stair.baseLine, contour);
}
