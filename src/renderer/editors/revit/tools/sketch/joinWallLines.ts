import type { PlanElement, WallBlock } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { segmentIntersection } from '../../../../plans/snap/SnapIndex';
import type { SketchLine } from '../../editorTypes';
import { MIN_SKETCH_LINE, newSketchLine } from './sketchLines';
import { canEndAt, ENDS, type End, isFree, sketchLineEnds } from './snapSketchEnds';

/** Largest gap in metres between walls that meet, beyond half the width of the wider one. */
const MEETING = 0.02;
/**
 * Maximum distance between the corner of two walls and the intersection of their lines, as a multiple of the
 * distance between the lines and the corner. Nearly parallel lines would intersect far away.
 */
const MAX_DISTANCE_RATIO = 10;

/**
 * Extends or shortens lines that follow walls, so that those of neighbouring walls meet at the corner. Each
 * line is as long as its wall, so it misses the next line by its distance from the wall.
 */
export function joinWallLines(
  drawn: readonly SketchLine[],
  elements: readonly PlanElement[],
): readonly SketchLine[] {
  const walls = new Map(elements.flatMap(({ guid, wall }) => (wall ? [[guid, wall] as const] : [])));
  const lines = [...drawn];
  for (const line of lines.keys()) {
    for (const other of lines.keys()) {
      if (other <= line) continue;
      for (const end of ENDS) {
        for (const otherEnd of ENDS) joinAt(lines, walls, { line, end }, { line: other, end: otherEnd });
      }
    }
  }
  return lines;
}

function joinAt(
  lines: SketchLine[],
  walls: ReadonlyMap<string, WallBlock>,
  firstEnd: End,
  secondEnd: End,
): void {
  const line = lines[firstEnd.line];
  const next = lines[secondEnd.line];
  const wall = walls.get(line?.wall ?? '');
  const nextWall = walls.get(next?.wall ?? '');
  if (!line || !next || !wall || !nextWall) return;
  // Each line has the same direction as its wall.
  const corner = wall[firstEnd.end];
  const reach = MEETING + Math.max(wall.width, nextWall.width) / 2;
  if (pointDistance(corner, nextWall[secondEnd.end]) > reach) return;
  if (!isFree(lines, firstEnd) || !isFree(lines, secondEnd)) return;
  const end = line[firstEnd.end];
  const nextEnd = next[secondEnd.end];
  const at = segmentIntersection(sketchLineEnds(line), sketchLineEnds(next), { a: true, b: true });
  const aside = Math.max(pointDistance(corner, end), pointDistance(corner, nextEnd));
  if (at && pointDistance(corner, at) <= MAX_DISTANCE_RATIO * aside + reach) {
    if (!canEndAt(line, firstEnd.end, at) || !canEndAt(next, secondEnd.end, at)) return;
    lines[firstEnd.line] = { ...line, [firstEnd.end]: at };
    lines[secondEnd.line] = { ...next, [secondEnd.end]: at };
    return;
  }
  // Walls in a row with different widths leave a step between their faces.
  const step = pointDistance(end, nextEnd);
  if (step < MIN_SKETCH_LINE || step > wall.width + nextWall.width) return;
  lines.push(newSketchLine(end, nextEnd, line.slope === undefined ? {} : { slope: false }));
}
