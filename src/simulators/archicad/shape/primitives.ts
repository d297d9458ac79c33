import type { EdgeArc } from '../../geometry/curves';
import type { Point, Ring } from '../../geometry/points';
import { attributeGuid, PENS } from '../attributes';
import type { Fields } from '../values';

const lineType = (name: string) => ({ attributeId: { guid: attributeGuid('Line', name) } });

/** Pen index which means that the colour is given as RGB values instead. */
const RGB_PEN = 1008;

export const line = (c1: Point, c2: Point, pen: number, type = 'Solid Line'): Fields => ({
  type: 'Line',
  c1,
  c2,
  pen,
  lineType: lineType(type),
});

export const path = (
  coordinates: Ring,
  pen: number,
  arcs: readonly EdgeArc[] = [],
  type?: Fields,
): Fields => ({
  type: 'PLine',
  coordinates,
  arcs,
  pen,
  lineType: type ?? lineType('Solid Line'),
});

export const arc = (orig: Point, r: number, begAng: number, endAng: number, pen: number): Fields => ({
  type: 'Arc',
  orig,
  r,
  begAng,
  endAng,
  ratio: 1,
  angle: 0,
  whole: false,
  pen,
  lineType: lineType('Solid Line'),
});

export const circle = (orig: Point, r: number, pen: number): Fields => ({
  ...arc(orig, r, 0, 2 * Math.PI, pen),
  whole: true,
});

export const text = (
  loc: Point,
  words: string,
  heightMM: number,
  pen: number,
  anchor = 'MiddleCenter',
  angle = 0,
): Fields => ({ type: 'Text', loc, text: words, heightMM, angle, anchor, pen });

interface Hatch {
  readonly fillId?: unknown;
  readonly pen?: number;
  readonly background?: number;
  readonly rgb?: unknown;
  readonly doFrame?: boolean;
  readonly contourPen?: number;
}

/** Returns a filled area: a polygon between two records that start and end the fill. */
export function hatch(rings: readonly Ring[], options: Hatch): readonly Fields[] {
  const {
    fillId,
    pen = PENS.paper,
    background = PENS.paper,
    rgb,
    doFrame = false,
    contourPen = PENS.thin,
  } = options;
  const fill = { attributeId: fillId ?? { guid: attributeGuid('Fill', 'Solid') } };
  return [
    {
      type: 'Ctrl_HatchBorderBeg',
      hatchBorder: {
        fill,
        fillPen: rgb === undefined ? pen : RGB_PEN,
        fillbkgPen: background,
        ...(rgb !== undefined && { fillRgb: rgb }),
        doFrame,
        // Despite the name, 100 means opaque.
        transparency: 100,
      },
    },
    {
      type: 'Poly',
      polygons: rings.map((coordinates) => ({ coordinates, arcs: [] })),
      solid: false,
      pen: contourPen,
    },
    { type: 'Ctrl_HatchBorderEnd' },
  ];
}
