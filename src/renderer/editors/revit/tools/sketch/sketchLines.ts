import type { PlanPoint, PlanRing, WallBlock } from '../../../../../shared/cad/plan';
import { pointOnCircle } from '../../../../../shared/geometry/arcs';
import { pointDistance, pointSegmentDistance, signedArea } from '../../../../../shared/geometry/rings';
import type { SketchLine } from '../../editorTypes';
import { type PlanLine, parallelLine } from '../LineDraft';

/** Minimum length of a line in metres. */
export const MIN_SKETCH_LINE = 0.01;

export type SketchLineFields = Pick<SketchLine, 'slope' | 'angle' | 'wall'>;

/** Number of lines created in all sketches, so that every id is unique. */
let made = 0;

export function newSketchLine(a: PlanPoint, b: PlanPoint, fields: SketchLineFields = {}): SketchLine {
  made++;
  return { id: `sk${made}`, a, b, ...fields };
}

const linesAround = (corners: PlanRing, fields?: SketchLineFields): readonly SketchLine[] =>
  corners.map((corner, at) => newSketchLine(corner, corners[(at + 1) % corners.length] ?? corner, fields));

/** Returns the four lines of a rectangle, always counter-clockwise. */
export function sketchRectangle(
  from: PlanPoint,
  to: PlanPoint,
  fields?: SketchLineFields,
): readonly SketchLine[] {
  const corners = [from, { x: to.x, y: from.y }, to, { x: from.x, y: to.y }];
  return linesAround(signedArea(corners) > 0 ? corners : corners.toReversed(), fields);
}

/** Returns the lines of a regular polygon, inscribed in the circle through `corner`. */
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

/** Returns the line along the left (1) or right (-1) face of a straight wall, at a distance in metres. */
export function wallFaceLine(wall: WallBlock, side: 1 | -1, offset: number): PlanLine {
  const { a, b, width, left = width / 2, right = width / 2 } = wall;
  return parallelLine([a, b], side === 1 ? left + offset : -right - offset);
}

/** Returns the nearest line within the tolerance. If two are equally near, the first is returned. */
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
