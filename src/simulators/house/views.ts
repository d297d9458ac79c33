import { type Point, point, rectangle } from '../geometry/points';
import type { Drafting } from './records';

export interface View {
  readonly kind: 'section' | 'elevation' | 'worksheet' | 'layout';
  readonly id: string;
  readonly name: string;
  /**
   * Line at which a section cuts or an elevation stands. The view looks towards the left of the direction
   * from `a` to `b`.
   */
  readonly line?: { readonly a: Point; readonly b: Point };
}

export const views: readonly View[] = [
  { kind: 'section', id: 'S-01', name: 'Section A' },
  { kind: 'elevation', id: 'E-01', name: 'South Elevation', line: { a: point(-3, -7), b: point(16, -7) } },
  { kind: 'elevation', id: 'E-02', name: 'East Elevation', line: { a: point(18, -4), b: point(18, 12) } },
  { kind: 'worksheet', id: 'WS-01', name: 'Wall Detail' },
  { kind: 'layout', id: 'A.01', name: 'Ground Floor' },
];

const story = 0;
const layers = [
  { width: 0.015, fill: 'Empty', name: 'Render 15' },
  { width: 0.16, fill: 'Insulation', name: 'Mineral wool 160' },
  { width: 0.175, fill: 'Masonry', name: 'Brick 175' },
  { width: 0.015, fill: 'Empty', name: 'Plaster 15' },
];

/** Section through the outer wall, drawn at five times its size. */
export const wallDetail: readonly Drafting[] = layers.flatMap(
  ({ width, fill, name }, index): readonly Drafting[] => {
    const from = layers.slice(0, index).reduce((sum, layer) => sum + layer.width, 0) * 5;
    const to = from + width * 5;
    const at = point((from + to) / 2, 2.5 - index * 0.45);
    return [
      { kind: 'fill', story, id: `WD-${index}1`, outline: rectangle(from, 0, to, 3), fill, pen: 'hatch' },
      { kind: 'line', story, id: `WD-${index}2`, a: at, b: point(2.4, at.y), pen: 'thin' },
      { kind: 'text', story, id: `WD-${index}3`, at: point(2.5, at.y - 0.08), text: name, mm: 2 },
    ];
  },
);
