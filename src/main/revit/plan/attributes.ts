import type { PlanAttributes, PlanPen, Rgb } from '../../../shared/cad/plan';

const pen = (index: number, color: Rgb, weight: number): PlanPen => ({ index, color, weight });

const materials = [
  ['revit:wall', 'Wall', 'revit:solid', 5],
  ['revit:curtain', 'Curtain wall', 'revit:solid', 4],
  ['revit:column', 'Column', 'revit:solid', 9],
  ['revit:opening', 'Opening', 'revit:empty', 1],
  ['revit:stair', 'Stair', 'revit:empty', 1],
] as const;

/**
 * Pens, fills and materials for plans from Revit, which has no such lists itself. The code in `elements/`
 * refers to them.
 */
export const REVIT_ATTRIBUTES: PlanAttributes = {
  penTable: 'Revit',
  pens: [
    pen(1, [0, 0, 0], 0.13),
    pen(2, [0, 0, 0], 0.25),
    pen(3, [0, 0, 0], 0.35),
    pen(4, [0.45, 0.45, 0.45], 0.13),
    pen(5, [0.64, 0.64, 0.64], 0.13),
    pen(6, [0.16, 0.42, 0.78], 0.18),
    pen(7, [0.1, 0.55, 0.35], 0.18),
    pen(8, [0.8, 0.45, 0.1], 0.18),
    pen(9, [0.28, 0.28, 0.28], 0.13),
  ],
  fills: [
    { guid: 'revit:solid', name: 'Solid fill', kind: 'Solid', bitPattern: 'ffffffffffffffff' },
    { guid: 'revit:empty', name: 'No pattern', kind: 'Empty', bitPattern: '0000000000000000' },
    { guid: 'revit:diagonal', name: 'Diagonal', kind: 'Vector', bitPattern: '8040201008040201' },
  ],
  materials: materials.map(([guid, name, cutFill, cutFillPen]) => ({ guid, name, cutFill, cutFillPen })),
  composites: [],
  lineTypes: [],
  profiles: [],
  surfaces: [],
  zoneCategories: [
    { guid: 'revit:room', name: 'Room', code: '', color: [0.95, 0.96, 0.99] },
    { guid: 'revit:space', name: 'Space', code: '', color: [0.95, 0.99, 0.96] },
  ],
  layers: [],
};
