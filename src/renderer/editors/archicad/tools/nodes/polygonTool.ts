import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { pointDistance, signedArea } from '../../../../../shared/geometry/rings';
import { drawSnapMarker } from '../../../../plans/draw/overlays';
import { startSnap } from '../../../../plans/snap/snapTypes';
import { doubleClickDetector, nearPoint } from '../../../../plans/tools/clicks';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { roundCoord, roundPoint } from '../../geometry/points';
import { combineOutline } from '../../geometry/polygonBoolean';
import { contourRing, isRingInside, ringSelfCrosses, ringsTouch } from '../../geometry/ringChecks';
import { MIN_DISTANCE } from '../modify/heldSelection';
import { baseDepthRectangle, cornerRectangle } from '../segments/segments';
import { initialDrawSettings } from '../settings/toolSettings';
import { toolOf } from '../table';
import { scaleOf } from '../toolSession';
import { contoursOf, type ElementGeometry, hasOutline, reshapeContour } from './elementOutline';
import { holdElement } from './heldElement';

const NO_AREA = 1e-6;

/** For each element type, its name in prompts and the drawing tool whose method is used. */
const KINDS: Readonly<Record<string, readonly [word: string, tool: string]>> = {
  Slab: ['Slab', 'slab'],
  Hatch: ['Fill', 'fill'],
  Roof: ['Roof', 'roof'],
  Zone: ['Zone', 'zone'],
};

/** Creates a tool that adds the drawn polygon to an area or subtracts it. */
export function polygonTool(id: string, subtracts: boolean): ArchicadToolSpec {
  return {
    tool: 'polygon',
    ribbonId: 'pet.polygon',
    label: 'Polygon',
    create: (context, spec) => createPolygonTool(context, spec, id, subtracts),
  };
}

function createPolygonTool(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  id: string,
  subtracts: boolean,
): ArchicadTool {
  const { store, edits } = context;
  const { current, revision, hand } = holdElement(context, id, receiveGeometry);
  const type = current()?.type ?? '';
  const [kind, tool] = KINDS[type] ?? ['Polygon', ''];
  const noun = subtracts ? `${kind} Hole` : kind;
  const drawTool = toolOf(tool);
  const { method = 'rectangle' } =
    store.getState().drawSettings[tool] ?? (drawTool ? initialDrawSettings(drawTool) : {});
  const isFree = method === 'polygon';

  let geometry: ElementGeometry | null = null;
  let points: readonly PlanPoint[] = [];
  let cursor: PlanPoint | null = null;
  let warning: string | null = null;
  const isDoubleClick = doubleClickDetector();

  function receiveGeometry(found: ElementGeometry | string): void {
    if (typeof found === 'string') warning = found;
    else if (!hasOutline(found.type) || found.type === 'PolyLine') {
      warning = 'This element has no polygon to change';
    } else geometry = found;
  }

  function finish(ring: PlanRing, from: ElementGeometry): void {
    points = [];
    const drawnRing = ring.map(roundPoint);
    if (ringSelfCrosses(drawnRing)) warning = 'The polygon crosses itself.';
    if (warning || Math.abs(signedArea(drawnRing)) < NO_AREA) return;
    const [outline, ...holes] = contoursOf(from);
    if (!outline) return;
    const edit = { contour: 0, label: subtracts ? 'Subtract from the polygon' : 'Add to the polygon' };
    let changed = null;
    if (subtracts && isRingInside(drawnRing, contourRing(outline))) {
      if (holes.some((hole) => ringsTouch(drawnRing, contourRing(hole)))) {
        warning = 'A hole cannot touch another hole.';
        return;
      }
      Object.assign(edit, { contour: holes.length + 1, label: 'Add a hole' });
      changed = { pts: drawnRing, arcs: [] };
    } else changed = combineOutline(outline, drawnRing, subtracts ? 'difference' : 'union');
    if (!changed) {
      warning = subtracts
        ? 'It must lie inside the outline or cut one piece from it'
        : 'It must overlap the outline';
      return;
    }
    const rounded = {
      pts: changed.pts.map(roundPoint),
      arcs: changed.arcs.map((arc) => ({ ...arc, angle: roundCoord(arc.angle) })),
    };
    const reshaped = reshapeContour(from, edit.contour, rounded, edit.label);
    if (typeof reshaped === 'string') {
      warning = reshaped;
      return;
    }
    context.exit();
    void edits.runEdit(reshaped, [id], undefined, revision());
  }

  /** Returns null while more corners are needed. */
  function rectangleTo(point: PlanPoint): PlanRing | null {
    const [first, second] = points;
    if (!first || isFree) return null;
    if (method !== 'rotatedRect') return cornerRectangle(first, point);
    return second ? baseDepthRectangle(first, second, point) : null;
  }

  function pending(to: PlanPoint): readonly PreviewShape[] {
    const [first] = points;
    if (!first) return [];
    const rectangle = rectangleTo(to);
    if (rectangle) return [{ kind: 'path', points: rectangle, closed: true }];
    const path: PreviewShape = { kind: 'path', points: [...points, to] };
    return points.length < 2 ? [path] : [path, { kind: 'path', points: [to, first], dash: true }];
  }

  function hint(): string {
    if (isFree) return `Enter ${points.length === 0 ? 'First' : 'Next'} Node of ${noun}.`;
    if (points.length === 0) return `Enter First Corner of Rectangle ${noun}.`;
    const turns = method === 'rotatedRect' && points.length === 1;
    return turns ? `Enter Rotation Vector of Rectangle ${noun}.` : `Complete Rectangle ${noun}.`;
  }

  return {
    ...PLAIN_TOOL,
    ...hand,
    spec,
    down(pointer) {
      const { point } = pointer;
      cursor = point;
      if (!geometry) return;
      warning = null;
      const isDouble = isDoubleClick(pointer);
      const closes =
        isFree && points.length >= 3 && (isDouble || nearPoint(points[0], point, scaleOf(context)));
      const last = points.at(-1);
      const rectangle = rectangleTo(point);
      if (closes) finish(points, geometry);
      else if (last && pointDistance(last, point) < MIN_DISTANCE) return;
      else if (rectangle) finish(rectangle, geometry);
      else points = [...points, point];
    },
    move({ point }) {
      cursor = point;
    },
    escape() {
      if (points.length === 0) return 'exit';
      points = [];
      return 'consumed';
    },
    key({ key }) {
      if (!isFree || points.length === 0) return false;
      if (key === 'Enter' && points.length >= 3 && geometry) finish(points, geometry);
      else if (key === 'Backspace') points = points.slice(0, -1);
      else return false;
      return true;
    },
    anchor: () => points.at(-1) ?? null,
    extraSnaps: () => (isFree ? points.slice(0, 1).map((point) => startSnap(point, points.length >= 3)) : []),
    overlay(surface) {
      if (cursor) drawPreviewShapes(surface, pending(cursor), 'edit');
      if (points[0]) drawSnapMarker(surface, points[0]);
    },
    ui: () => ({ phase: points.length === 0 ? 'first' : 'corner', hint: hint(), warning }),
  };
}
