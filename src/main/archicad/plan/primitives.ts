import { guidOf } from '../../../shared/cad/archicad/guids';
import type {
  OutlineArc,
  PlanPoint,
  PlanPrimitive,
  PlanRectangle,
  PrimitiveFill,
  Rgb,
} from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import { filledOr, filledText, itemsOf, number, numberOr, recordsOf, textOr } from '../../../shared/read';
import { colorOf } from './attributes';

type Fields = Readonly<Record<string, unknown>>;
type Polygon = Extract<PlanPrimitive, { readonly k: 'poly' }>;

/** Pen number that stands for a custom RGB colour. */
const RGB_PEN = 1008;

interface Hatch {
  readonly fill: PrimitiveFill | null;
  readonly hasFrame: boolean;
}

/**
 * Converts Archicad's own drawing. A hatch consists of its area, followed by all lines of the pattern between
 * two marks. These lines are left out, because the page fills the area itself.
 */
export function convertDrawingPrimitives(list: unknown): readonly PlanPrimitive[] {
  const converted: PlanPrimitive[] = [];
  let hatch: Hatch | null = null;
  let patternDepth = 0;
  /** Index of the last hatched area. Its outline may follow later, and contains the line type. */
  let lastHatched = -1;

  for (const primitive of recordsOf(list)) {
    const { type } = primitive;
    if (typeof type === 'string' && type.startsWith('Ctrl_')) {
      if (type === 'Ctrl_HatchBorderBeg') hatch = readHatchBorder(primitive.hatchBorder);
      if (type === 'Ctrl_HatchBorderEnd') hatch = null;
      if (type === 'Ctrl_HatchLinesBeg') patternDepth += 1;
      if (type === 'Ctrl_HatchLinesEnd') patternDepth = Math.max(0, patternDepth - 1);
      continue;
    }
    if (patternDepth > 0) continue;
    const next = type === 'Poly' ? convertPolygon(primitive, hatch) : convertShape(primitive);
    if (!next) continue;
    const hatched = converted[lastHatched];
    if (next.k === 'pline' && next.lt && hatched?.k === 'poly' && !hatched.lt) {
      converted[lastHatched] = { ...hatched, lt: next.lt };
    }
    if (next.k === 'poly' && next.fill) lastHatched = converted.length;
    converted.push(next);
  }
  return converted;
}

function convertShape(primitive: Fields): PlanPrimitive | null {
  const pen = penOf(primitive);
  switch (primitive.type) {
    case 'Line': {
      const a = exactPoint(primitive.c1);
      const b = exactPoint(primitive.c2);
      return a && b && { k: 'line', a, b, ...strokeOf(primitive) };
    }
    case 'Arc': {
      const o = exactPoint(primitive.orig);
      return (
        o && {
          k: 'arc',
          o,
          r: numberOr(primitive.r, 0),
          b0: numberOr(primitive.begAng, 0),
          b1: numberOr(primitive.endAng, 0),
          ratio: numberOr(primitive.ratio, 1) || 1,
          angle: numberOr(primitive.angle, 0),
          whole: primitive.whole === true,
          ...strokeOf(primitive),
        }
      );
    }
    case 'PLine': {
      const pts = exactPoints(primitive.coordinates);
      return pts.length < 2
        ? null
        : { k: 'pline', pts, arcs: exactArcs(primitive.arcs) ?? undefined, ...strokeOf(primitive) };
    }
    case 'Tri': {
      const corners = exactPoints(primitive.coordinates);
      return corners.length === 3
        ? { k: 'poly', rings: [corners], pen, contour: false, solid: { pen } }
        : null;
    }
    case 'Text': {
      const at = exactPoint(primitive.loc);
      const text = textOr(primitive.text, '');
      return at && text
        ? {
            k: 'text',
            at,
            text,
            mm: numberOr(primitive.heightMM, 2),
            angle: numberOr(primitive.angle, 0),
            anchor: filledOr(primitive.anchor, 'TopLeft'),
            pen,
          }
        : null;
    }
    case 'Pict': {
      const box = rectangleOf(primitive.destBox);
      const data = filledText(primitive.pictureData);
      return (
        box && {
          k: 'pict',
          box,
          angle: numberOr(primitive.rotAngle, 0),
          mirrored: primitive.mirrored === true,
          ...(data && { data, mime: filledOr(primitive.pictureDataMimeType, 'image/png') }),
        }
      );
    }
    case 'Point': {
      const at = exactPoint(primitive.loc);
      return at && { k: 'point', at, pen };
    }
    default:
      return null;
  }
}

function convertPolygon(primitive: Fields, hatch: Hatch | null): Polygon | null {
  const polygons = recordsOf(primitive.polygons)
    .map(({ coordinates, arcs }) => ({ ring: exactPoints(coordinates), arcs: exactArcs(arcs) }))
    .filter(({ ring }) => ring.length >= 2);
  if (polygons.length === 0) return null;
  const pen = penOf(primitive);
  const outline = {
    k: 'poly' as const,
    rings: polygons.map(({ ring }) => ring),
    pen,
    contour: hatch?.hasFrame ?? true,
    ...(polygons.some(({ arcs }) => arcs) && { arcs: polygons.map(({ arcs }) => arcs) }),
  };
  if (hatch?.fill) return { ...outline, fill: hatch.fill };
  if (primitive.solid !== true) return outline;
  const rgb = primitive.useRgb === true ? colorOf(primitive.rgbColor) : undefined;
  return { ...outline, solid: { pen: numberOr(primitive.fillPen, pen), rgb } };
}

function readHatchBorder(value: unknown): Hatch {
  if (!isRecord(value)) return { fill: null, hasFrame: true };
  const pen = numberOr(value.fillPen, 1);
  const background = numberOr(value.fillbkgPen, 0);
  const transparency = numberOr(value.transparency, -1);
  const ownColor = (number: number, color: unknown): Rgb | undefined =>
    number === RGB_PEN ? colorOf(color) : undefined;
  return {
    hasFrame: value.doFrame !== false,
    fill: {
      fill: guidOf(value.fill),
      pen,
      background,
      rgb: ownColor(pen, value.fillRgb),
      backgroundRgb: ownColor(background, value.fillbkgRgb),
      category: number(value.determination),
      opacity: transparency >= 0 && transparency < 100 ? transparency / 100 : undefined,
    },
  };
}

const penOf = ({ pen }: Fields): number => numberOr(pen, 1);

const strokeOf = (primitive: Fields) => ({
  pen: penOf(primitive),
  lt: guidOf(primitive.lineType) ?? undefined,
  det: number(primitive.determination),
});

// Points are neither rounded nor copied. Rounded, the parts of a symbol would no longer meet, and a plan has
// so many points that copying them would take longer than anything else.

const isPoint = (value: unknown): value is PlanPoint =>
  isRecord(value) && Number.isFinite(value.x) && Number.isFinite(value.y);

const exactPoint = (value: unknown): PlanPoint | null => (isPoint(value) ? value : null);

function exactPoints(value: unknown): readonly PlanPoint[] {
  const list = itemsOf(value);
  return list.every(isPoint) ? list : list.filter(isPoint);
}

function exactArcs(list: unknown): readonly OutlineArc[] | null {
  const arcs = recordsOf(list).map(({ begIndex, endIndex, arcAngle }) => ({
    b: numberOr(begIndex, 0),
    e: numberOr(endIndex, 0),
    angle: numberOr(arcAngle, 0),
  }));
  return arcs.length > 0 ? arcs : null;
}

export function rectangleOf(value: unknown): PlanRectangle | null {
  if (!isRecord(value)) return null;
  const { xMin, yMin, xMax, yMax } = value;
  return {
    xMin: numberOr(xMin, 0),
    yMin: numberOr(yMin, 0),
    xMax: numberOr(xMax, 0),
    yMax: numberOr(yMax, 0),
  };
}
