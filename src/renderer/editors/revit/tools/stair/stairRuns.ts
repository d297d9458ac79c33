import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { segmentNormal } from '../../../../../shared/geometry/arcs';
import { pointDistance, projectionInterval } from '../../../../../shared/geometry/rings';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type { PlanLine } from '../LineDraft';

/** Maximum height and minimum depth of a step, in metres. */
export interface StepSizes {
  readonly riser: number;
  readonly tread: number;
}

/** A straight flight of stairs, from bottom to top. */
export interface StairRun {
  readonly line: PlanLine;
  readonly risers: number;
}

/** Width of the flights and their position relative to the drawn lines. */
export interface StairBody {
  readonly width: number;
  /** The part of a flight that follows its line. */
  readonly justification: 'left' | 'center' | 'right';
}

/**
 * Position of the right edge relative to the line, as a multiple of the width. The left edge is one width
 * further to the left.
 */
const RIGHT_EDGE = { left: -1, center: -0.5, right: 0 } as const;

const SAME_POINT = 0.001;
const MIN_LANDING = 0.1;

export const risersNeeded = (height: number, { riser }: StepSizes): number =>
  height > 0 ? Math.ceil(height / riser - 1e-9) : 0;

export const risersOf = (runs: readonly StairRun[]): number =>
  runs.reduce((sum, { risers }) => sum + risers, 0);

/**
 * Distributes the risers over the flights, as many as fit into the length of each. Every flight gets at least
 * one.
 */
export function countedRuns(
  lines: readonly PlanLine[],
  needed: number,
  { tread }: StepSizes,
): readonly StairRun[] {
  let left = needed;
  return lines.map((line) => {
    const fitting = Math.floor(pointDistance(...line) / tread + 1e-6) + 1;
    const risers = Math.max(1, Math.min(left, fitting));
    left = Math.max(0, left - risers);
    return { line, risers };
  });
}

export function stairShapes(runs: readonly StairRun[], body: StairBody): readonly PreviewShape[] {
  return runs.flatMap((run, at) => {
    const next = runs[at + 1];
    const landing = next && landingBetween(run.line, next.line, body);
    const treads = treadLines(run, body).map((points) => ({ kind: 'path', points }) as const);
    return [
      { kind: 'poly', rings: [outlineOf(run.line, body)] },
      ...treads,
      { kind: 'path', points: run.line, dash: true },
      ...(landing ? [{ kind: 'poly', rings: [landing] } as const] : []),
    ];
  });
}

const shifted = ({ x, y }: PlanPoint, way: PlanPoint, by: number): PlanPoint => ({
  x: x + way.x * by,
  y: y + way.y * by,
});

function outlineOf([foot, head]: PlanLine, { width, justification }: StairBody): PlanRing {
  const normal = segmentNormal(foot, head);
  const right = RIGHT_EDGE[justification] * width;
  const left = right + width;
  return [
    shifted(foot, normal, left),
    shifted(head, normal, left),
    shifted(head, normal, right),
    shifted(foot, normal, right),
    shifted(foot, normal, left),
  ];
}

/** Returns the lines of the risers between the first and the last. */
function treadLines({ line, risers }: StairRun, body: StairBody): readonly PlanRing[] {
  const [leftFoot, leftHead, rightHead, rightFoot] = outlineOf(line, body);
  if (!leftFoot || !leftHead || !rightHead || !rightFoot) return [];
  const between = (a: PlanPoint, b: PlanPoint, share: number) => ({
    x: a.x + (b.x - a.x) * share,
    y: a.y + (b.y - a.y) * share,
  });
  return Array.from({ length: Math.max(0, risers - 2) }, (_, at) => {
    const share = (at + 1) / (risers - 1);
    return [between(leftFoot, leftHead, share), between(rightFoot, rightHead, share)];
  });
}

/**
 * Returns the landing that Revit will create, or null if the next flight starts where the previous one ends.
 */
function landingBetween(before: PlanLine, next: PlanLine, body: StairBody): PlanRing | null {
  const [foot, head] = before;
  if (pointDistance(head, next[0]) <= SAME_POINT) return null;
  const across = segmentNormal(foot, head);
  const along = { x: across.y, y: -across.x };
  const ofNext = outlineOf(next, body);
  const [start] = projectionInterval([head], along);
  const [, reach] = projectionInterval(ofNext, along);
  const [right, left] = projectionInterval([...outlineOf(before, body), ...ofNext], across);
  const corner = (far: number, aside: number) => shifted(shifted({ x: 0, y: 0 }, along, far), across, aside);
  const end = Math.max(start + MIN_LANDING, reach);
  return [corner(start, right), corner(end, right), corner(end, left), corner(start, left)];
}
