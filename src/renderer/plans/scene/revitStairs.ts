import type { PlanElement, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { segmentNormal } from '../../../shared/geometry/arcs';
import { pointDistance } from '../../../shared/geometry/rings';
import type { PlanClass, PlanStyleMaps } from '../planTypes';
import { arrowHead } from './annotationDrawables';
import type { ElementDrawing } from './ElementDrawing';
import { solidFill } from './fills';
import { contourOf, OVERHEAD_DASH, WHITE } from './styles';

type RevitStair = NonNullable<PlanElement['revitStair']>;

const ARROW_LENGTH = 0.18;

/**
 * Draws a Revit stair: its flights with their treads, the walking line, and the mark where the plan cuts the
 * stair.
 */
export function revitStairDrawables(
  into: ElementDrawing,
  element: PlanElement,
  stair: RevitStair,
  planClass: PlanClass,
  maps: PlanStyleMaps,
): void {
  const isOverhead = planClass === 'overhead';
  const { color } = contourOf(element, maps);
  const lines = isOverhead ? 'overhead' : 'openings';
  const dash = isOverhead ? OVERHEAD_DASH : undefined;
  if (element.cut?.length) {
    into.polygon('below', element.cut, solidFill(WHITE));
    into.outlines(lines, element.cut, { color, weight: planClass === 'cut' ? 0.25 : 0.13, dash });
    into.hit(element.cut);
  }
  into.symbol(lines, element.symbol ?? [], { color, weight: 0.13, dash });

  const walk = walkLineOf(stair.runs.map(({ path }) => path));
  const start = walk[0];
  const beforeEnd = walk.at(-2);
  const end = walk.at(-1);
  if (!start || !beforeEnd || !end) return;
  into.path('annotations', walk, { color, weight: 0.13 });
  into.polygon('annotations', [arrowHead(beforeEnd, end, ARROW_LENGTH, 0.45)], solidFill(color));
  const direction = { text: stair.runs[0]?.up === false ? 'DN' : 'UP', size: 0.18, bold: true };
  into.text('annotations', start, [direction], { angle: 0, color, align: 'center' });

  const mark = cutMarkOf(stair, walk, element.box);
  if (!mark) return;
  const { at, along, width } = mark;
  const across = { x: -along.y, y: along.x };
  for (const shift of [-0.06, 0.06]) {
    const corner = (side: number): PlanPoint => ({
      x: at.x + across.x * side * 0.6 * width + along.x * (shift - side * 0.25),
      y: at.y + across.y * side * 0.6 * width + along.y * (shift - side * 0.25),
    });
    into.path('annotations', [corner(-1), corner(1)], { color, weight: 0.18 });
  }
}

/** Joins the paths of all runs into one line, with corners on the landings between them. */
function walkLineOf(paths: readonly PlanRing[]): PlanPoint[] {
  const line: PlanPoint[] = [];
  const append = (point: PlanPoint) => {
    const last = line.at(-1);
    if (!last || pointDistance(last, point) > 1e-6) line.push(point);
  };
  for (const path of paths) {
    const next = path[0];
    const before = line.at(-2);
    const last = line.at(-1);
    if (next && before && last) {
      const along = directionOf(before, last);
      const ahead = (next.x - last.x) * along.x + (next.y - last.y) * along.y;
      if (ahead > 0.001) append({ x: last.x + along.x * ahead, y: last.y + along.y * ahead });
    }
    path.forEach(append);
  }
  return line;
}

interface CutMark {
  readonly at: PlanPoint;
  /** Unit vector along the walking line. */
  readonly along: PlanPoint;
  readonly width: number;
}

function cutMarkOf({ runs, cutZ }: RevitStair, walk: PlanRing, box: PlanElement['box']): CutMark | null {
  for (const { path, cutT, width } of runs) {
    const from = path[0];
    const to = path.at(-1);
    if (typeof cutT !== 'number' || !isInside(cutT) || !from || !to) continue;
    const at = { x: from.x + (to.x - from.x) * cutT, y: from.y + (to.y - from.y) * cutT };
    return { at, along: directionOf(from, to), width };
  }
  const height = box ? box.zMax - box.zMin : 0;
  if (cutZ === null || !box || height <= 0.1) return null;
  const share = (cutZ - box.zMin) / height;
  return isInside(share) ? { ...pointAlong(walk, share), width: runs[0]?.width ?? 1 } : null;
}

/** Whether a position is far enough from both ends of a run for a cut mark. */
function isInside(share: number): boolean {
  return share > 0.02 && share < 0.98;
}

function pointAlong(line: PlanRing, share: number): Pick<CutMark, 'at' | 'along'> {
  const lengths = line.slice(1).map((b, at) => pointDistance(line[at] ?? b, b));
  let rest = share * lengths.reduce((sum, length) => sum + length, 0);
  let segment = 0;
  while (segment < lengths.length - 1 && rest > (lengths[segment] ?? 0)) rest -= lengths[segment++] ?? 0;
  const [a = { x: 0, y: 0 }, b = a] = line.slice(segment, segment + 2);
  const along = directionOf(a, b);
  return { at: { x: a.x + along.x * rest, y: a.y + along.y * rest }, along };
}

function directionOf(a: PlanPoint, b: PlanPoint): PlanPoint {
  const normal = segmentNormal(a, b);
  return { x: normal.y, y: -normal.x };
}
