import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { pointDistance, pointInRing, signedArea } from '../../../../../shared/geometry/rings';
import { segmentIntersection } from '../../../../plans/snap/SnapIndex';
import type { SketchLine } from '../../editorTypes';
import { MIN_SKETCH_LINE } from './sketchLines';
import { isSamePoint, sketchLineEnds, snapSketchEnds } from './snapSketchEnds';

/** Lines connected end to end. */
export interface SketchLoop {
  /** Corners, without repeating the first one at the end. */
  readonly points: PlanRing;
  /**
   * Id of the line from each point to the next. In a closed loop, the last line leads back to the first
   * point.
   */
  readonly segments: readonly string[];
}

export interface SketchCheck {
  /** The outline, counter-clockwise, followed by its holes, clockwise. */
  readonly loops: readonly SketchLoop[];
  /** Path of a railing, unless it is a closed loop. */
  readonly path: SketchLoop | null;
  readonly problem: string | null;
  /** Ids of the lines that cause the problem. */
  readonly culprits: readonly string[];
}

interface SketchRules {
  /** Whether the sketch is an open path instead of a closed outline. */
  readonly open: boolean;
  /** Largest gap between line ends that is closed automatically, in metres. */
  readonly reach: number;
}

const CROSSING = 'Lines must not intersect.';

const refused = (problem: string, culprits: readonly string[] = []): SketchCheck => ({
  loops: [],
  path: null,
  problem,
  culprits,
});

const idsOf = (loops: readonly SketchLoop[]) => loops.flatMap(({ segments }) => segments);

/** Connects loose lines to outlines or a path, or returns the problem. */
export function validateRevitSketch(drawn: readonly SketchLine[], { open, reach }: SketchRules): SketchCheck {
  const short = drawn.filter(({ a, b }) => pointDistance(a, b) < MIN_SKETCH_LINE);
  if (short.length > 0) {
    return refused(
      'Line is too short.',
      short.map(({ id }) => id),
    );
  }
  const lines = snapSketchEnds(drawn, reach);
  const branching = branchingLines(lines);
  if (branching.length > 0) return refused('Lines must not meet more than two at a corner.', branching);
  const chains = sketchChains(lines);
  return open ? checkPath(chains) : checkOutlines(chains);
}

const meets = ({ a, b }: SketchLine, point: PlanPoint): boolean =>
  isSamePoint(a, point) || isSamePoint(b, point);

const branchingLines = (lines: readonly SketchLine[]): readonly string[] =>
  lines
    .filter(({ a, b }) => [a, b].some((end) => lines.filter((line) => meets(line, end)).length > 2))
    .map(({ id }) => id);

interface Chain extends SketchLoop {
  readonly isClosed: boolean;
}

function sketchChains(lines: readonly SketchLine[]): readonly Chain[] {
  const left = [...lines];
  /** Removes the next line at a point from `left`, and returns it with its other end. */
  const take = (point: PlanPoint | undefined) => {
    const at = point ? left.findIndex((line) => meets(line, point)) : -1;
    const [line] = at < 0 ? [] : left.splice(at, 1);
    return line && point ? { id: line.id, end: isSamePoint(line.a, point) ? line.b : line.a } : null;
  };
  const chains: Chain[] = [];
  for (let first = left.shift(); first; first = left.shift()) {
    const points = [first.a, first.b];
    const segments = [first.id];
    for (let next = take(points.at(-1)); next; next = take(points.at(-1))) {
      points.push(next.end);
      segments.push(next.id);
    }
    for (let before = take(points[0]); before; before = take(points[0])) {
      points.unshift(before.end);
      segments.unshift(before.id);
    }
    const start = points[0];
    const end = points.at(-1);
    // Two lines between the same points enclose no area.
    const isClosed = points.length > 3 && start !== undefined && end !== undefined && isSamePoint(start, end);
    chains.push({ points: isClosed ? points.slice(0, -1) : points, segments, isClosed });
  }
  return chains;
}

function checkPath([path, ...others]: readonly Chain[]): SketchCheck {
  if (!path) return refused('Sketch the railing path first.');
  if (others.length > 0) {
    return refused('The railing path must be one connected chain of lines.', idsOf(others));
  }
  const crossing = selfCrossing(path);
  if (crossing) return refused(CROSSING, crossing);
  return {
    loops: path.isClosed ? [path] : [],
    path: path.isClosed ? null : path,
    problem: null,
    culprits: [],
  };
}

function checkOutlines(chains: readonly Chain[]): SketchCheck {
  const open = chains.filter(({ isClosed }) => !isClosed);
  if (open.length > 0) {
    return refused('Lines must be in closed loops. The highlighted lines are open at one end.', idsOf(open));
  }
  for (const chain of chains) {
    const crossing = selfCrossing(chain);
    if (crossing) return refused(CROSSING, crossing);
  }
  for (const [at, chain] of chains.entries()) {
    const other = chains.slice(at + 1).find((each) => loopsCross(chain, each));
    if (other) return refused(CROSSING, idsOf([chain, other]));
  }
  const areaOf = ({ points }: SketchLoop) => Math.abs(signedArea(points));
  const [outline, ...holes] = chains.toSorted((one, other) => areaOf(other) - areaOf(one));
  if (!outline) return refused('Sketch the boundary first.');
  for (const hole of holes) {
    const [corner] = hole.points;
    if (!corner || !pointInRing(corner, outline.points)) {
      const problem = 'The sketch has more than one outer boundary: sketch one floor at a time.';
      return refused(problem, hole.segments);
    }
    if (holes.some((other) => other !== hole && pointInRing(corner, other.points))) {
      return refused('A loop cannot be inside a hole.', hole.segments);
    }
  }
  const loops = [turnedTo(outline, 1), ...holes.map((hole) => turnedTo(hole, -1))];
  return { loops, path: null, problem: null, culprits: [] };
}

/** Returns the loop counter-clockwise for 1 and clockwise for -1. Each id stays with its line. */
function turnedTo({ points, segments }: SketchLoop, sense: 1 | -1): SketchLoop {
  if (signedArea(points) * sense > 0) return { points, segments };
  return {
    points: points.toReversed(),
    segments: [...segments.slice(0, -1).reverse(), ...segments.slice(-1)],
  };
}

interface Edge extends Pick<SketchLine, 'id' | 'a' | 'b'> {}

const edgesOf = ({ points, segments }: SketchLoop): readonly Edge[] =>
  segments.flatMap((id, at) => {
    const a = points[at];
    const b = points[(at + 1) % points.length];
    return a && b ? [{ id, a, b }] : [];
  });

/**
 * Returns the ids of two lines that cross, or null. Neighbouring lines are skipped, because they share a
 * corner.
 */
function selfCrossing(chain: Chain): readonly string[] | null {
  const edges = edgesOf(chain);
  for (const [at, edge] of edges.entries()) {
    const others = edges.slice(at + 2, chain.isClosed && at === 0 ? -1 : undefined);
    const other = others.find((each) => edgesCross(edge, each));
    if (other) return [edge.id, other.id];
  }
  return null;
}

const loopsCross = (one: SketchLoop, other: SketchLoop): boolean =>
  edgesOf(one).some((edge) => edgesOf(other).some((each) => edgesCross(edge, each)));

/** Whether two lines cross, touch or overlap. */
function edgesCross(one: Edge, other: Edge): boolean {
  if (segmentIntersection(sketchLineEnds(one), sketchLineEnds(other))) return true;
  const dx = one.b.x - one.a.x;
  const dy = one.b.y - one.a.y;
  const from = (point: PlanPoint) => [point.x - one.a.x, point.y - one.a.y] as const;
  const isAside = [other.a, other.b].some((point) => {
    const [x, y] = from(point);
    return Math.abs(dx * y - dy * x) > 1e-9;
  });
  if (isAside) return false;
  const shares = [other.a, other.b].map((point) => {
    const [x, y] = from(point);
    return (x * dx + y * dy) / (dx * dx + dy * dy);
  });
  return Math.min(1, Math.max(...shares)) - Math.max(0, Math.min(...shares)) > 1e-6;
}
