import type {
  OutlineArc,
  PlanConnector,
  PlanElement,
  PlanPoint,
  PlanPrimitive,
  PlanRing,
} from '../../../shared/cad/plan';
import { arcEndAfter, arcFromChord, arcPoints, ellipseArcPoints } from '../../../shared/geometry/arcs';
import type { SegmentKind } from './snapTypes';

export type PointKind = 'endpoint' | 'midpoint' | 'center' | 'connector' | 'vertex';

/** Receives the snap points and segments of an element. */
export interface SnapSink {
  point(kind: PointKind, point: PlanPoint, connector?: PlanConnector): void;
  segment(kind: SegmentKind, a: PlanPoint, b: PlanPoint): void;
}

const DRAWN_TYPES = new Set(['Line', 'Arc', 'Circle', 'PolyLine', 'Spline', 'Hatch']);

export function addElementSnaps(element: PlanElement, sink: SnapSink): void {
  addBuildingPart(element, sink);
  addDrawing(element, sink);
}

function addBuildingPart(element: PlanElement, sink: SnapSink): void {
  const { wall, cut = [], annotation, symbol = [], mep, beam, column, object } = element;
  if (wall) {
    sink.point('endpoint', wall.a);
    sink.point('endpoint', wall.b);
    if (!wall.arc) sink.point('midpoint', middle(wall.a, wall.b));
    sink.segment('wall', wall.a, wall.b);
  }
  if (wall || element.type === 'Wall') {
    for (const ring of cut) addChain(sink, closed(ring), 'face', 'endpoint');
  }
  if (annotation?.kind === 'line') {
    for (const { points } of annotation.curves ?? []) {
      addEnds(sink, points);
      addChain(sink, points, 'edge');
    }
  }
  if (element.type === 'Grid') {
    const [first] = symbol;
    if (first) addEnds(sink, first.points, false);
    for (const { points } of symbol) addChain(sink, points, 'grid');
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
  if (plate) addChain(sink, closed(plate.outline), 'edge', 'vertex');
}

/** Adds lines and areas that are drawn rather than built. */
function addDrawing(element: PlanElement, sink: SnapSink): void {
  const { line, arc, polyline, stair, railing, hatch, zone } = element;
  if (line) addOpenPath(sink, [line.begin, line.end]);
  if (arc) {
    addArc(
      sink,
      arc.origin,
      arc.radius,
      arc.ratio,
      arc.angle,
      arc.begAngle,
      arc.endAngle,
      element.type === 'Circle',
    );
  }
  if (polyline) addOpenPath(sink, expandPolylineArcs(polyline.points, polyline.arcs), true);
  if (stair) addOpenPath(sink, stair.baseLine, true);
  if (railing) addOpenPath(sink, railing.path, true);
  for (const area of [hatch, zone]) {
    if (area) addRings(sink, [area.outline, ...area.holes]);
  }
  if (DRAWN_TYPES.has(element.type) && !line && !arc && !polyline && !hatch) {
    for (const primitive of element.primitives ?? []) addPrimitive(sink, primitive);
  }
}

function addPrimitive(sink: SnapSink, primitive: PlanPrimitive): void {
  switch (primitive.k) {
    case 'line':
      addOpenPath(sink, [primitive.a, primitive.b]);
      return;
    case 'pline':
      addOpenPath(sink, expandPolylineArcs(primitive.pts, primitive.arcs), true);
      return;
    case 'arc': {
      const { o, r, ratio, angle, b0, b1, whole } = primitive;
      addArc(sink, o, r, ratio, angle, b0, b1, whole);
      return;
    }
    case 'poly':
      addRings(sink, primitive.rings);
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

function addRings(sink: SnapSink, rings: readonly PlanRing[]): void {
  for (const ring of rings) addChain(sink, closed(ring), 'edge', 'vertex');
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

function addOpenPath(sink: SnapSink, points: PlanRing, withVertices = false): void {
  if (points.length < 2) return;
  addEnds(sink, points);
  if (withVertices) for (const point of points.slice(1, -1)) sink.point('vertex', point);
  addChain(sink, points, 'edge');
}

function addArc(
  sink: SnapSink,
  origin: PlanPoint,
  radius: number,
  ratio: number,
  rotation: number,
  begin: number,
  storedEnd: number,
  isWhole: boolean,
): void {
  sink.point('center', origin);
  const end = arcEndAfter(begin, storedEnd);
  const turn = 2 * Math.PI;
  if (isWhole || end - begin >= turn - 1e-9) {
    addChain(sink, ellipseArcPoints(origin, radius, ratio || 1, rotation, 0, turn), 'edge');
  } else addOpenPath(sink, ellipseArcPoints(origin, radius, ratio || 1, rotation, begin, end));
}

/** Converts arcs to points, one every ten degrees and at least one between the ends. */
function expandPolylineArcs(points: PlanRing, arcs: readonly OutlineArc[] = []): PlanRing {
  return points.flatMap((point, at) => {
    const last = points[at - 1];
    const angle = arcs.find(({ b, e }) => b === at - 1 && e === at)?.angle;
    const arc = last && angle ? arcFromChord(last, point, angle) : null;
    if (!arc) return [point];
    return arcPoints(arc, Math.min(Math.PI / 18, Math.abs(arc.sweep) / 2)).slice(1);
  });
}
