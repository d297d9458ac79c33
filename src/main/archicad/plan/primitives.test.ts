import { expect, test } from 'vitest';
import { primitiveBounds } from '../../../shared/cad/primitiveBounds';
import { convertDrawingPrimitives } from './primitives';

const at = (x: number, y: number) => ({ x, y });
const LINE = { type: 'Line', c1: at(0, 0), c2: at(1, 0) };
const SQUARE = [at(0, 0), at(1, 0), at(1, 1)];
const AREA = { type: 'Poly', polygons: [{ coordinates: SQUARE }, { coordinates: [at(0, 0)] }], pen: 3 };
const outline = (guid: string) => ({
  type: 'PLine',
  coordinates: SQUARE,
  lineType: { attributeId: { guid } },
});
const hatchBorder = {
  fill: { attributeId: { guid: 'F' } },
  fillPen: 1008,
  fillRgb: { red: 1 },
  doFrame: false,
};

test('converts a hatch to its area without the lines of its pattern', () => {
  const converted = convertDrawingPrimitives([
    { type: 'Ctrl_HatchBorderBeg', hatchBorder },
    AREA,
    { type: 'Ctrl_HatchLinesBeg' },
    { type: 'Ctrl_HatchLinesBeg' },
    LINE,
    { type: 'Ctrl_HatchLinesEnd' },
    LINE,
    { type: 'Ctrl_HatchLinesEnd' },
    { type: 'Ctrl_HatchBorderEnd' },
    outline('L1'),
    outline('L2'),
    AREA,
  ]);
  expect(converted).toMatchObject([
    { k: 'poly', rings: [SQUARE], contour: false, fill: { fill: 'F', rgb: [1, 0, 0] }, lt: 'L1' },
    { k: 'pline', lt: 'L1' },
    { k: 'pline', lt: 'L2' },
    { k: 'poly', contour: true },
  ]);
  expect(converted[3]).not.toHaveProperty('fill');
});

test('omits primitives without a position or shape', () => {
  const converted = convertDrawingPrimitives([
    { ...LINE, c2: null },
    { type: 'Arc', orig: at(5, 5), r: 2, ratio: 0 },
    { type: 'Text', loc: at(0, 0), text: '' },
    { type: 'Tri', coordinates: SQUARE, pen: 2 },
    { type: 'Tri', coordinates: SQUARE.slice(1) },
    { ...AREA, solid: true, useRgb: true, rgbColor: { blue: 1 } },
    null,
    { type: 'Unheard' },
  ]);
  expect(converted).toMatchObject([
    { k: 'arc', ratio: 1, whole: false, pen: 1 },
    { k: 'poly', solid: { pen: 2 } },
    { k: 'poly', solid: { pen: 3, rgb: [0, 0, 1] } },
  ]);
  expect(primitiveBounds(converted)).toEqual({ xMin: 0, yMin: 0, zMin: 0, xMax: 7, yMax: 7, zMax: 0 });
  expect(primitiveBounds([])).toBeUndefined();
});
