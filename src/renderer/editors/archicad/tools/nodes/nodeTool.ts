import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { expandArcs } from '../../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { drawSnapMarker } from '../../../../plans/draw/overlays';
import { drawDistance } from '../../../../plans/tools/dimensionLines';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type {
  ArchicadTool,
  ArchicadToolContext,
  ArchicadToolSpec,
  EditHit,
  EditSpec,
} from '../../editorTypes';
import { elementContours, vertexEdges } from '../../geometry/contours';
import { distanceToCurve, nearestOnCurve } from '../../geometry/hits';
import { pointValue, roundPoint, unitVector } from '../../geometry/points';
import { activePlan } from '../../store/readers';
import { MIN_DISTANCE } from '../modify/heldSelection';
import { wallGhost } from '../segments/wall';
import { joinedPlace, warnOfJoinGroups } from '../segments/wallEnds';
import { scaleOf } from '../toolSession';
import { type ContourAction, changedContour, distanceOut, pointOutside, SAME_NODE } from './contourEdits';
import { contoursOf, type ElementGeometry, hasOutline, reshapeContour, reshapeSpec } from './elementOutline';
import { holdElement } from './heldElement';
import { curveWall, insertNodeOnLine, stretchWall } from './lineEdits';

const EDGE_REACH_PX = 8;

export type NodeAction = ContourAction | 'moveEnd';

const LABELS: Readonly<Record<NodeAction, string>> = {
  moveNode: 'Move a node',
  insertNode: 'Insert a node',
  curveEdge: 'Curve an edge',
  tangentEdge: 'Curve an edge',
  offsetAll: 'Offset all edges',
  moveEnd: 'Stretch',
};

/** Creates a tool that changes a node, edge or end of a selected element with the next click. */
export function nodeTool(action: NodeAction, feature: EditHit): ArchicadToolSpec {
  return {
    tool: 'node',
    ribbonId: 'pet.node',
    label: 'Reshape',
    create: (context, spec) => createNodeTool(context, spec, action, feature),
  };
}

const OF_LINES: Readonly<Record<string, readonly NodeAction[]>> = {
  Wall: ['moveEnd', 'insertNode', 'curveEdge', 'tangentEdge'],
  Line: ['moveEnd', 'insertNode'],
  Beam: ['moveEnd'],
};

/** Returns why the geometry from Archicad can't be changed with this action, or null. */
function refusalOf({ type, details }: ElementGeometry, action: NodeAction, hasZones: boolean): string | null {
  const isArea = hasOutline(type) && (type !== 'Zone' || hasZones) && action !== 'moveEnd';
  if (!isArea && !OF_LINES[type]?.includes(action)) {
    return `The geometry of this ${type.toLowerCase() || 'element'} cannot be changed here`;
  }
  if (type !== 'Wall') return null;
  const { geometryType = 'Straight', arcAngle } = details;
  if (geometryType === 'Polygonal') return "This wall's outline is a polygon: change it in Archicad.";
  if (action === 'moveEnd' || (geometryType === 'Straight' && !arcAngle)) return null;
  return action === 'insertNode'
    ? 'Only a straight wall takes a node here.'
    : 'Only a straight wall can be curved here.';
}

function createNodeTool(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  action: NodeAction,
  clicked: EditHit,
): ArchicadTool {
  const { store, edits } = context;
  const { current: element, revision, hand } = holdElement(context, clicked.id, receiveGeometry);
  const hit = endOfHotspot(clicked, element());
  const isWall = element()?.type === 'Wall';

  let geometry: ElementGeometry | null = null;
  /** Reason why nothing can be changed. The next click then ends the tool. */
  let fatal: string | null = null;
  let warning: string | null = null;
  let cursor: PlanPoint | null = null;
  /** Point that was clicked before Archicad responded. */
  let waiting: PlanPoint | null = null;

  function receiveGeometry(found: ElementGeometry | string): void {
    if (typeof found === 'string') {
      fatal = found;
      return;
    }
    fatal = refusalOf(found, action, context.supports('zoneRoofGeometry'));
    geometry = found;
    if (waiting && !fatal) commit(waiting);
  }

  const placeOf = (pointer: ToolPointer): PlanPoint => {
    const joins = isWall && (hit.kind === 'end' || action === 'insertNode');
    if (joins) return joinedPlace(context, pointer, anchor(), hit.id);
    const { point, raw, snap } = pointer;
    if (action !== 'insertNode' || hit.kind !== 'edge' || snap?.kind !== 'alignment' || snap.index > 0) {
      return point;
    }
    // An alignment must not move the new node off an edge that the pointer is on.
    const { a, b, angle } = hit;
    const isOnEdge = distanceToCurve(raw, a, b, angle) * scaleOf(context) <= EDGE_REACH_PX;
    return isOnEdge ? nearestOnCurve(point, a, b, angle) : point;
  };

  /** Returns the edit, a text with the reason why it is impossible, or null if there is nothing to change. */
  function editTo(point: PlanPoint, from: ElementGeometry): EditSpec | string | null {
    const plan = activePlan(store.getState());
    const current = element();
    if (!plan || !current) return 'This element is not on this story: open its home story first.';
    const a = pointValue(from.details.begCoordinate);
    const b = pointValue(from.details.endCoordinate);
    if (hit.kind === 'end') {
      const [at, other] = hit.which === 'begCoordinate' ? [a, b] : [b, a];
      if (!isWall) return reshapeSpec({ [hit.which]: roundPoint(point) }, LABELS.moveEnd);
      const ends = { at: at ?? hit.at, other: other ?? hit.other };
      return stretchWall(plan, current, hit.which, ends, point);
    }
    if (hit.kind === 'body') {
      const axis = [a ?? hit.a, b ?? hit.b] as const;
      if (action === 'insertNode') return insertNodeOnLine(plan, current, axis, point);
      const { flipped } = from.details;
      return curveWall(plan, current, axis, point, action === 'tangentEdge', flipped === true);
    }
    return contourEdit(point, from);
  }

  function contourEdit(point: PlanPoint, from: ElementGeometry): EditSpec | string | null {
    if ((hit.kind !== 'vertex' && hit.kind !== 'edge') || action === 'moveEnd') return null;
    const contour = contoursOf(from)[hit.contour];
    const first = hit.kind === 'vertex' ? hit.at : hit.a;
    const next = hit.kind === 'edge' ? hit.b : null;
    const isAt = (point: PlanPoint | undefined, target: PlanPoint) =>
      point !== undefined && pointDistance(point, target) <= SAME_NODE;
    // Archicad's list of nodes may start at another node than the plan's.
    const index = contour?.pts.findIndex(
      (corner, at) =>
        isAt(corner, first) && (!next || isAt(contour.pts[(at + 1) % contour.pts.length], next)),
    );
    if (!contour || index === undefined || index < 0) {
      return 'This node could not be found in Archicad.';
    }
    const changed = changedContour(contour, action, { contour: hit.contour, index }, point);
    if (!changed) return 'The outline is too small for this offset.';
    return reshapeContour(from, hit.contour, changed, LABELS[action]);
  }

  function commit(point: PlanPoint): void {
    waiting = null;
    if (!geometry) {
      waiting = point;
      return;
    }
    const edit = editTo(point, geometry);
    if (typeof edit === 'string') {
      warning = edit;
      return;
    }
    if (isWall) warnOfJoinGroups(context, element()?.layer, point, hit.id);
    context.exit();
    if (edit) void edits.runEdit(edit, [hit.id], undefined, revision());
  }

  const anchor = (): PlanPoint | null => {
    if (hit.kind === 'end') return hit.other;
    if (hit.kind === 'vertex') return hit.at;
    return hit.kind === 'edge' && action === 'offsetAll' ? hit.a : null;
  };

  /** Returns the point at a typed length. */
  function typedPoint(metres: number): PlanPoint | null {
    const from = anchor();
    if (!from || !cursor) return null;
    if (hit.kind === 'edge') {
      const contour = contourShown();
      const isInside = contour && distanceOut(contour, hit, cursor) < 0;
      return contour ? pointOutside(contour, hit, isInside ? -metres : metres) : null;
    }
    const direction = unitVector({ x: cursor.x - from.x, y: cursor.y - from.y });
    return direction && { x: from.x + direction.x * metres, y: from.y + direction.y * metres };
  }

  function contourShown() {
    const current = element();
    const isOfContour = hit.kind === 'vertex' || hit.kind === 'edge';
    return current && isOfContour ? elementContours(current)[hit.contour] : undefined;
  }

  function preview(point: PlanPoint): readonly PreviewShape[] {
    if (hit.kind === 'end' || hit.kind === 'body') return previewLine(point);
    const contour = contourShown();
    if (!contour || action === 'moveEnd' || (hit.kind !== 'vertex' && hit.kind !== 'edge')) return [];
    const changed = changedContour(contour, action, hit, point);
    if (!changed) return [];
    const { closed } = contour;
    if (action === 'offsetAll') {
      return [{ kind: 'path', points: expandArcs(changed.pts, changed.arcs, closed), closed }];
    }
    const shape = { ...changed, closed };
    const node = action === 'moveNode' ? hit.index : hit.index + 1;
    const edges = vertexEdges(shape, node % changed.pts.length);
    // A curve changes only the edge before the node.
    const shown = action === 'curveEdge' || action === 'tangentEdge' ? edges.slice(0, 1) : edges;
    return shown.map((points) => ({ kind: 'path', points }));
  }

  function previewLine(point: PlanPoint): readonly PreviewShape[] {
    const wall = element()?.wall;
    const between = (a: PlanPoint, b: PlanPoint, arcAngle = 0): PreviewShape => {
      if (!wall) return { kind: 'path', points: [a, b] };
      // The wall's faces keep their distance from the reference line.
      const { width: thickness, flipped, left } = wall;
      const values = { thickness, flipped, referenceLineLocation: 'Outside' };
      const offset = flipped ? thickness - left : left;
      return wallGhost({ a, b, arcAngle }, { ...values, offset });
    };
    if (hit.kind === 'end') {
      const [a, b] = hit.which === 'begCoordinate' ? [point, hit.other] : [hit.other, point];
      return [between(a, b, wall?.arcAngle)];
    }
    if (hit.kind !== 'body') return [];
    if (action === 'insertNode') return [between(hit.a, point), between(point, hit.b)];
    const line = { pts: [hit.a, hit.b], arcs: [], closed: false };
    const curved = changedContour(line, action === 'tangentEdge' ? action : 'curveEdge', START, point);
    return [between(hit.a, hit.b, curved?.arcs[0]?.angle)];
  }

  return {
    ...PLAIN_TOOL,
    ...hand,
    spec,
    down(pointer) {
      if (fatal) {
        context.exit();
        return;
      }
      warning = null;
      const point = placeOf(pointer);
      cursor = point;
      const own = 'at' in hit ? hit.at : null;
      if (own && action !== 'insertNode' && pointDistance(own, point) < MIN_DISTANCE) return;
      commit(point);
    },
    move(pointer) {
      cursor = placeOf(pointer);
    },
    anchor,
    commitTyped(metres) {
      const point = typedPoint(metres);
      if (point) commit(point);
      return point !== null;
    },
    overlay(surface) {
      if (!cursor) return;
      const typed = context.typedValue();
      const point = (typed === null ? null : typedPoint(typed)) ?? cursor;
      drawPreviewShapes(surface, preview(point), 'edit');
      const from = anchor();
      if (from && hit.kind !== 'edge') drawSnapMarker(surface, from);
      if (hit.kind !== 'end') return;
      drawDistance(surface, hit.other, cursor, context.typed());
    },
    ui: () => ({
      phase: action,
      hint: hintOf(action, hit, element()?.type ?? ''),
      warning: fatal ?? warning,
    }),
  };
}

const START = { contour: 0, index: 0 };

/** Returns the nearer end of a curved wall, whose ends are reported as hotspots. */
function endOfHotspot(hit: EditHit, element: PlanElement | undefined): EditHit {
  if (hit.kind !== 'hotspot' || !element?.wall) return hit;
  const { a, b } = element.wall;
  const isStart = pointDistance(hit.at, a) <= pointDistance(hit.at, b);
  const which = isStart ? 'begCoordinate' : 'endCoordinate';
  return { id: hit.id, kind: 'end', which, at: isStart ? a : b, other: isStart ? b : a };
}

const NOUNS: Readonly<Record<string, string>> = {
  Slab: 'Slab',
  Roof: 'Roof',
  Zone: 'Zone',
  PolyLine: 'Polyline',
  Line: 'Polyline',
  Wall: 'Wall',
};

function hintOf(action: NodeAction, hit: EditHit, type: string): string {
  const noun = NOUNS[type] ?? 'Drawing';
  switch (action) {
    case 'moveEnd':
      return 'Enter Stretch-to Point.';
    case 'insertNode':
      return hit.kind === 'body' || noun === 'Polyline'
        ? `Reposition ${noun} Node.`
        : `Insert New ${noun} Polygon Node.`;
    case 'curveEdge':
      return `Enter Bulginess of ${noun} Edge.`;
    case 'tangentEdge':
      return `Set Tangent of ${noun} Edge.`;
    case 'offsetAll':
      return 'Enter Offset.';
    case 'moveNode':
      return `Reposition ${noun} Polygon Node.`;
  }
}
