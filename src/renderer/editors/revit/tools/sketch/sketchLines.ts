import type { PlanPoint, PlanRing, WallBlock } from '../../../../../shared/cad/plan';
import { pointOnCircle } from '../../../../../shared/geometry/arcs';
import { pointDistance, pointSegmentDistance, signedArea } from '../../../../../shared/geometry/rings';
import type { SketchLine } from '../../editorTypes';
import { type PlanLine, parallelLine } from '../LineDraft';

/** What clicks add to a sketch. */

/** Nothing shorter is drawn. */
export const SHORTEST_SKETCH_LINE = 0.01;

export type SketchLineFields = Pick<SketchLine, 'slope' | 'angle' | 'wall'>;

/** Of all sketches of the page, so that no id comes twice. */
let made = 0;

export function newSketchLine(a: PlanPoint, b: PlanPoint, fields: SketchLineFields = {}): SketchLine {
  made++;
  return { id: `sk${made}`, a, b, ...fields };
}

const linesAround = (corners: PlanRing, fields?: SketchLineFields): readonly SketchLine[] =>
  corners.map((corner, at) => newSketchLine(corner, corners[(at + 1) % corners.length] ?? corner, fields));

/** Counter-clockwise, whatever way it is drawn. */
export function sketchRectangle(
  from: PlanPoint,
  to: PlanPoint,
  fields?: SketchLineFields,
): readonly SketchLine[] {
  const corners = [from, { x: to.x, y: from.y }, to, { x: from.x, y: to.y }];
  return linesAround(signedArea(corners) > 0 ? corners : corners.toReversed(), fields);
}

/** Inscribed in the circle through its first corner. */
export function sketchPolygon(
  centre: PlanPoint,
  corner: PlanPoint,
  sides: number,
  fields?: SketchLineFields,
): readonly SketchLine[] {
  const radius = pointDistance(centre, corner);
  const first = Math.atan2(corner.y - centre.y, corner.x - centre.x);
  const others = Array.from({ length: sides - 1 }, (_, at) =>
    pointOnCircle(centre, radius, first + ((at + 1) * 2 * Math.PI) / sides),
  );
  return linesAround([corner, ...others], fields);
}

/** Along the left face of a straight wall (1) or its right one (−1), so many metres off it. */
export function wallFaceLine(wall: WallBlock, side: 1 | -1, offset: number): PlanLine {
  const { a, b, width, left = width / 2, right = width / 2 } = wall;
  return parallelLine([a, b], side === 1 ? left + offset : -right - offset);
}

/** Of two equally near ones the first. */
export function nearestSketchLine(
  lines: readonly SketchLine[],
  point: PlanPoint,
  tolerance: number,
): SketchLine | null {
  let nearest: SketchLine | null = null;
  let least = tolerance;
  for (const line of lines) {
    const distance = pointSegmentDistance(point, line.a, line.b);
    if (distance < least || (!nearest && distance === least)) [nearest, least] = [line, distance];
  }
  return nearest;
}
