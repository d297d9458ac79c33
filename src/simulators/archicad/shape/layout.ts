import { type Point, point, type Ring, rectangle } from '../../geometry/points';
import { PENS } from '../attributes';
import { FLOOR_PLAN, type Project } from '../Project';
import { type Fields, numberOf, pointOf, recordsOf, ringOf } from '../values';
import { drawingOf } from './drawing';
import { hatch, line, path, text } from './primitives';
import type { DrawnElement } from './section';
import { planRings } from './shapes';

/** Size of an A3 sheet in metres. */
export const SHEET = { width: 0.42, height: 0.297 };

const SCALE = 0.01;

/** Moves and scales a drawing. Texts keep their size on paper. */
function placed(primitives: readonly Fields[], at: Point, scale: number): readonly Fields[] {
  const to = (value: unknown): Point => {
    const { x, y } = pointOf(value) ?? point(0, 0);
    return point(at.x + x * scale, at.y + y * scale);
  };
  return primitives.map((primitive) => {
    const { c1, c2, orig, r, loc, coordinates, polygons } = primitive;
    return {
      ...primitive,
      ...(c1 !== undefined && { c1: to(c1), c2: to(c2) }),
      ...(orig !== undefined && { orig: to(orig), r: numberOf(r) * scale }),
      ...(loc !== undefined && { loc: to(loc) }),
      ...(coordinates !== undefined && { coordinates: ringOf(coordinates).map(to) }),
      ...(polygons !== undefined && {
        polygons: recordsOf(polygons).map((polygon) => ({
          ...polygon,
          coordinates: ringOf(polygon.coordinates).map(to),
        })),
      }),
    };
  });
}

/** Returns the drawing of a layout: a frame, the ground floor and the title. */
export function layoutDrawing(project: Project, name: string): readonly DrawnElement[] {
  const elements = project
    .elementsIn(FLOOR_PLAN.guid)
    .filter(({ floorIndex, layerIndex }) => floorIndex === 0 && !isHidden(project, layerIndex));
  const order = ['Zone', 'Hatch', 'Slab', 'Object'];
  const rank = (type: string) => (order.indexOf(type) + 1 || order.length + 1) - 1;
  const drawing = elements
    .toSorted((a, b) => rank(a.type) - rank(b.type))
    .flatMap((element): readonly Fields[] => {
      const own = drawingOf(project, element);
      if (own.length > 0) return own;
      const rings = planRings(project, element);
      if (element.type === 'Slab') return rings.map((ring) => path(closed(ring), PENS.light));
      return rings.flatMap((ring) => hatch([ring], { pen: PENS.hatch, doFrame: true, contourPen: PENS.cut }));
    });
  const { width, height } = SHEET;
  const frame = rectangle(0.01, 0.01, width - 0.01, height - 0.01);
  return [
    { owner: null, primitives: [path(closed(frame), PENS.cut)] },
    { owner: null, primitives: placed(drawing, point(0.14, 0.085), SCALE) },
    {
      owner: null,
      primitives: [
        line(point(width - 0.13, 0.04), point(width - 0.01, 0.04), PENS.contour),
        line(point(width - 0.13, 0.01), point(width - 0.13, 0.04), PENS.contour),
        text(point(width - 0.125, 0.031), project.name, 4, PENS.text, 'MiddleLeft'),
        text(point(width - 0.125, 0.021), name, 3, PENS.text, 'MiddleLeft'),
        text(point(width - 0.125, 0.0145), '1:100', 2, PENS.thin, 'MiddleLeft'),
      ],
    },
  ];
}

const closed = (ring: Ring): Ring => [...ring, ...ring.slice(0, 1)];

const isHidden = (project: Project, layerIndex: number): boolean =>
  project.attributes.get('Layer')?.find(({ index }) => index === layerIndex)?.fields.isHidden === true;
