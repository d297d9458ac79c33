import type {
  OutlineArc,
  PlanConnector,
  PlanElement,
  PlanPoint,
  PlanPrimitive,
  PlanRing,
} from '../../../shared/cad/plan';
import {
  type Arc,
  arcEndAfter,
  arcFromChord,
  arcPoints,
  circleThrough3,
  ellipseArcPoints,
} from '../../../shared/geometry/arcs';
import { pointDistance } from '../../../shared/geometry/rings';
import type { SegmentKind, SnapCurve } from './snapTypes';

/** A "wallEnd" is an end of a wall's axis, and a "corner" is a corner of the wall's faces, beside the axis. */
export type PointKind = 'wallEnd' | 'endpoint' | 'midpoint' | 'center' | 'connector' | 'vertex' | 'corner';

/** Receives the snap points and segments of an element. */
export interface SnapSink {
  point(kind: PointKind, point: PlanPoint, connector?: PlanConnector): void;
  /** `curve` must be the same object for all segments along a curve, which are added one after the other. */
  segment(kind: SegmentKind, a: PlanPoint, b: PlanPoint, curve?: SnapCurve): void;
}

const DEGREE = Math.PI / 180;
/** Largest distance in metres between a curve and its segments, if these aren't shorter than a degree. */
const SAGITTA = 1e-4;
/** Largest turn in radians between two segments that belong to the same curve. */
const SMOOTH_TURN = Math.PI / 6;
/** Largest distance in metres between an arc and the points that a program reports for it. */
const ON_ARC = 1e-3;
/** Radius in metres above which points count as a straight line. */
const MAX_RADIUS = 1e4;

const DRAWN_TYPES = new Set(['Line', 'Arc', 'Circle', 'PolyLine', 'Spline', 'Hatch']);

export function addElementSnaps(element: PlanElement, sink: SnapSink): void {
  addBuildingPart(element, sink);
  addDrawing(element, sink);
}

function addBuildingPart(element: PlanElement, sink: SnapSink): void {
  const { wall, cut = [], annotation, symbol = [], mep, beam, column, object } = element;
  if (wall) {
    sink.point('wallEnd', wall.a);
    sink.point('wallEnd', wall.b);
    if (wall.arc) addEdge(sink, 'wall', wall.a, wall.b, wall.arcAngle ?? 0);
    else {
      sink.point('midpoint', middle(wall.a, wall.b));
      sink.segment('wall', wall.a, wall.b);
    }
  }
  if (wall || element.type === 'Wall') {
    for (const ring of cut) {
      if (wall?.arc) addCurvedFaces(sink, closed(ring));
      else addChain(sink, closed(ring), 'face', 'corner');
    }
  }
  if (annotation?.kind === 'line') {
    for (const { points } of annotation.curves ?? []) {
      addEnds(sink, points);
      addDrawnLine(sink, points, 'edge');
    }
  }
  if (element.type === 'Grid') {
    const [first] = symbol;
    if (first) addEnds(sink, first.points, false);
    for (const { points } of symbol) addDrawnLine(sink, points, 'grid');
  }
  const run = mep ? [mep.a, mep.b] : beam ? [beam.begin, beam.end] : [];
  addEnds(sink, run);
  addChain(sink, run, mep ? 'mep' : 'edge');
  for (const connector of element.connectors ?? []) sink.point('connector', connector, connector);
  if (column) {
    sink.point('center', column.origin);
    for (const corner of cut.flat()) sink.point('vertex', corner);
  } else if (object) sink.point('center', object.origin);

  const plate = element.slab ?? element.roof;
  if (plate) addRing(sink, plate.outline, plate.arcs);
}

/** Adds lines and areas that are drawn rather than built. */
function addDrawing(element: PlanElement, sink: SnapSink): void {
  const { line, arc, polyline, stair, railing, hatch, zone } = element;
  if (line) addOpenPath(sink, [line.begin, line.end]);
  if (arc) addArc(sink, arc, element.type === 'Circle');
  if (polyline) addOpenPath(sink, polyline.points, true, polyline.arcs);
  if (stair) addOpenPath(sink, stair.baseLine, true);
  if (railing) addOpenPath(sink, railing.path, true);
  for (const area of [hatch, zone]) {
    if (!area) continue;
    addRing(sink, area.outline, area.arcs);
    area.holes.forEach((hole, at) => {
      addRing(sink, hole, area.holeArcs?.[at]);
    });
  }
  if (DRAWN_TYPES.has(element.type) && !line && !arc && !polyline && !hatch) {
    const isSpline = element.type === 'Spline';
    for (const primitive of element.primitives ?? []) addPrimitive(sink, primitive, isSpline);
  }
}

function addPrimitive(sink: SnapSink, primitive: PlanPrimitive, isSpline: boolean): void {
  switch (primitive.k) {
    case 'line':
      addOpenPath(sink, [primitive.a, primitive.b]);
      return;
    case 'pline':
      if (isSpline) {
        addEnds(sink, primitive.pts);
        addDrawnLine(sink, primitive.pts, 'edge');
      } else addOpenPath(sink, primitive.pts, true, primitive.arcs);
      return;
    case 'arc': {
      const { o: origin, r: radius, ratio, angle, b0: begAngle, b1: endAngle, whole } = primitive;
      addArc(sink, { origin, radius, ratio, angle, begAngle, endAngle }, whole);
      return;
    }
    case 'poly':
      primitive.rings.forEach((ring, at) => {
        addRing(sink, ring, primitive.arcs?.[at]);
      });
  }
}

function middle(a: PlanPoint, b: PlanPoint): PlanPoint {
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
}

/** Returns the ring with its first point repeated at the end. Some rings in the data already have it. */
function closed(ring: PlanRing): PlanRing {
  const first = ring[0];
  const last = ring.at(-1);
  return first && last && (first.x !== last.x || first.y !== last.y) ? [...ring, first] : ring;
}

/**
 * Adds the segments of a line and, with `pointKind`, all its points except the last, which repeats the first
 * one in a ring.
 */
function addChain(sink: SnapSink, points: PlanRing, kind: SegmentKind, pointKind?: PointKind): void {
  points.forEach((point, at) => {
    const next = points[at + 1];
    if (!next) return;
    if (pointKind) sink.point(pointKind, point);
    sink.segment(kind, point, next);
  });
}

function addRing(sink: SnapSink, ring: PlanRing, arcs: readonly OutlineArc[] | null = []): void {
  const points = closed(ring);
  for (const point of points.slice(0, -1)) sink.point('vertex', point);
  addEdges(sink, points, arcs ?? []);
}

/** Adds the straight and curved segments of a line. */
function addEdges(sink: SnapSink, points: PlanRing, arcs: readonly OutlineArc[]): void {
  points.forEach((point, at) => {
    const next = points[at + 1];
    if (next) addEdge(sink, 'edge', point, next, arcs.find(({ b }) => b === at)?.angle ?? 0);
  });
}

/** Adds a straight segment, or the segments along an arc with the given sweep. */
function addEdge(sink: SnapSink, kind: SegmentKind, a: PlanPoint, b: PlanPoint, angle: number): void {
  const arc = arcFromChord(a, b, angle);
  if (arc) addCurve(sink, kind, arcPoints(arc, stepOf(arc.r)), arc);
  else sink.segment(kind, a, b);
}

function addCurve(sink: SnapSink, kind: SegmentKind, points: PlanRing, arc: Arc | null): void {
  const curve: SnapCurve = { arc };
  points.forEach((point, at) => {
    const next = points[at + 1];
    if (next) sink.segment(kind, point, next, curve);
  });
}

/** Returns the angle in radians between two points along an arc. Small arcs need fewer points. */
const stepOf = (radius: number) =>
  Math.min(10 * DEGREE, Math.max(DEGREE, 2 * Math.acos(Math.max(0, 1 - SAGITTA / radius))));

/** Adds a line of which a program reports only points, also if it is a curve. */
function addDrawnLine(sink: SnapSink, points: PlanRing, kind: SegmentKind): void {
  if (points.length < 4 || points.some((_, at) => turnAt(points, at) > SMOOTH_TURN)) {
    addChain(sink, points, kind);
    return;
  }
  const arc = arcThrough(points);
  addCurve(sink, kind, arc ? arcPoints(arc, stepOf(arc.r)) : points, arc);
}

/** Returns by which angle a line changes its direction at a point, or 0 at its ends. */
function turnAt(points: PlanRing, at: number): number {
  const before = points[at - 1];
  const point = points[at];
  const next = points[at + 1];
  if (!before || !point || !next) return 0;
  const ax = point.x - before.x;
  const ay = point.y - before.y;
  const bx = next.x - point.x;
  const by = next.y - point.y;
  return Math.abs(Math.atan2(ax * by - ay * bx, ax * bx + ay * by));
}

/** Returns the arc on which all points lie, or null if there is none. */
function arcThrough(points: PlanRing): Arc | null {
  const [a, b, c] = [0, 1 / 3, 2 / 3].map((share) => points[Math.floor(points.length * share)]);
  const last = points.at(-1);
  const circle = a && b && c && circleThrough3(a, b, c);
  if (!circle || !last || circle.r > MAX_RADIUS) return null;
  if (points.some((point) => Math.abs(pointDistance(point, circle.c) - circle.r) > ON_ARC)) return null;
  const isWhole = pointDistance(a, last) <= ON_ARC;
  const turn = 2 * Math.PI;
  const sweep = isWhole ? turn * Math.sign(circle.sweep) : (circleThrough3(a, c, last)?.sweep ?? 0);
  return sweep === 0 ? null : { ...circle, sweep };
}

/** Adds the outline of a curved wall. Only its real corners are endpoints. */
function addCurvedFaces(sink: SnapSink, ring: PlanRing): void {
  const around = [...ring.slice(-2, -1), ...ring, ...ring.slice(1, 2)];
  ring.slice(0, -1).forEach((point, at) => {
    if (turnAt(around, at + 1) > SMOOTH_TURN) sink.point('corner', point);
  });
  addCurve(sink, 'face', ring, null);
}

/** Adds the ends of a line, and its midpoint if the line is straight. */
function addEnds(sink: SnapSink, points: PlanRing, withMiddle = true): void {
  const first = points[0];
  const last = points.at(-1);
  if (!first || !last || points.length < 2) return;
  sink.point('endpoint', first);
  sink.point('endpoint', last);
  if (withMiddle && points.length === 2) sink.point('midpoint', middle(first, last));
}

function addOpenPath(
  sink: SnapSink,
  points: PlanRing,
  withVertices = false,
  arcs: readonly OutlineArc[] = [],
): void {
  if (points.length < 2) return;
  addEnds(sink, points, arcs.length === 0);
  if (withVertices) for (const point of points.slice(1, -1)) sink.point('vertex', point);
  addEdges(sink, points, arcs);
}

type ArcShape = Pick<
  NonNullable<PlanElement['arc']>,
  'origin' | 'radius' | 'ratio' | 'angle' | 'begAngle' | 'endAngle'
>;

function addArc(
  sink: SnapSink,
  { origin, radius, ratio, angle, begAngle, endAngle }: ArcShape,
  isWhole: boolean,
): void {
  sink.point('center', origin);
  const turn = 2 * Math.PI;
  const storedSweep = arcEndAfter(begAngle, endAngle) - begAngle;
  const isClosed = isWhole || storedSweep >= turn - 1e-9;
  const sweep = isClosed ? turn : storedSweep;
  const isCircle = Math.abs((ratio || 1) - 1) <= 1e-6;
  const arc = isCircle ? { c: origin, r: radius, a0: begAngle + angle, sweep } : null;
  const points = arc
    ? arcPoints(arc, stepOf(radius))
    : ellipseArcPoints(origin, radius, ratio, angle, begAngle, begAngle + sweep, DEGREE);
  if (!isClosed) addEnds(sink, points, false);
  addCurve(sink, 'edge', points, arc);
}
