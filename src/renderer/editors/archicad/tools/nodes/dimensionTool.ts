import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { WORKSHEET_STORY } from '../../../../../shared/cad/plan';
import { pointDistance, pointSegmentDistance } from '../../../../../shared/geometry/rings';
import { drawSnapMarker } from '../../../../plans/draw/overlays';
import { isStraight } from '../../../../plans/snap/nearestSnapSegment';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import { replyOf } from '../../../kit/edits/outcome';
import type {
  ArchicadTool,
  ArchicadToolContext,
  ArchicadToolSpec,
  EditHit,
  EditSpec,
} from '../../editorTypes';
import { dimensionLineExtent } from '../../geometry/contours';
import { roundCoord, roundPoint, unitVector } from '../../geometry/points';
import { activePlan } from '../../store/readers';
import { holdSelection, MIN_DISTANCE } from '../modify/heldSelection';
import { opPoint } from '../reshape/lines';
import { scaleOf } from '../toolSession';

export type DimensionAction = 'dimInsert' | 'dimAlign' | 'dimWitness';
type Fields = Readonly<Record<string, unknown>>;

const LINE_REACH_PX = 8;
const PARALLEL = 1e-9;
const UNREAD = 'The points of this dimension could not be read from Archicad.';
const POINT_SNAPS = ['endpoint', 'midpoint', 'center', 'intersection'];

const HINTS: Readonly<Record<DimensionAction, string>> = {
  dimInsert: 'Click an Element to Dimension it, or Another Dimension Line to Merge it.',
  dimAlign: 'Click on an Edge to Align the Dimension Line to it.',
  dimWitness: 'Define New Length of Witness Line.',
};

type LineHit = Extract<EditHit, { kind: 'dimLine' }>;

/** Creates a tool that changes an existing dimension with the next click. */
export function dimensionEditTool(action: DimensionAction, feature: LineHit): ArchicadToolSpec {
  return {
    tool: 'node',
    ribbonId: 'pet.node',
    label: 'Reshape',
    create: (context, spec) => createDimensionTool(context, spec, action, feature),
  };
}

/**
 * Returns the data of a dimension with one more point, since Archicad has to create it again. Returns a text
 * with the reason if that is impossible.
 */
function withDimensionPoint(
  { dimension, story, layer }: PlanElement,
  at: PlanPoint,
  element?: string,
): Fields | string {
  if (!dimension) return UNREAD;
  const { witnesses, direction, linePos, settings } = dimension;
  if (witnesses.some((witness) => pointDistance(witness.at, at) <= MIN_DISTANCE)) {
    return 'This point is dimensioned already.';
  }
  const points = witnesses.map(({ at: place, base, ref }) => ({
    at: opPoint(place),
    ...(base && { element: base, ...(ref && { ref }) }),
  }));
  return {
    points: [...points, { at: opPoint(at), ...(element && { element }) }],
    direction: [direction.x, direction.y],
    linePos: opPoint(linePos),
    settings: { ...settings },
    ...(story !== WORKSHEET_STORY && { floorIndex: story }),
    layerIndex: layer,
  };
}

/**
 * Returns the length of the gap between the witness lines and their points if one of them begins at `point`.
 * Returns null for a dimension without witness lines.
 */
function witnessLength({ dimension }: PlanElement, point: PlanPoint): number | null {
  const along = dimension && unitVector(dimension.direction);
  if (!along) return null;
  const [nearest] = dimension.witnesses.toSorted(
    (a, b) => pointDistance(a.at, point) - pointDistance(b.at, point),
  );
  if (!nearest) return null;
  const fromLine = ({ x, y }: PlanPoint) =>
    Math.abs((x - nearest.at.x) * along.y - (y - nearest.at.y) * along.x);
  return roundCoord(Math.min(fromLine(point), fromLine(nearest.onLine)));
}

function createDimensionTool(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  action: DimensionAction,
  hit: LineHit,
): ArchicadTool {
  const { store, edits } = context;
  const held = holdSelection(context, true);
  let warning: string | null = null;
  let cursor: ToolPointer | null = null;

  const element = (): PlanElement | undefined =>
    activePlan(store.getState())?.elements.find(({ guid }) => guid === hit.id);

  const isOnOtherDimension = (point: PlanPoint) =>
    context.storyElements().some(({ guid, dimension }) => {
      const extent = dimension && guid !== hit.id ? dimensionLineExtent(dimension) : null;
      return extent && pointSegmentDistance(point, ...extent) * scaleOf(context) <= LINE_REACH_PX;
    });

  function edgeUnder({ snap }: ToolPointer): PlanPoint | null {
    const segments = [snap, ...(snap?.candidates ?? [])].flatMap((found) => found?.segment ?? []);
    const segment = segments.find(isStraight);
    return segment ? unitVector({ x: segment.bx - segment.ax, y: segment.by - segment.ay }) : null;
  }

  /** Returns the edit, a text with the reason why it is impossible, or null if there is nothing to change. */
  function editTo(dimension: PlanElement, pointer: ToolPointer): EditSpec | string | null {
    const { point, snap } = pointer;
    if (action === 'dimInsert') {
      const isOwn = snap?.element === hit.id;
      const on = snap?.kind && POINT_SNAPS.includes(snap.kind) && !isOwn ? snap.element : undefined;
      const item = withDimensionPoint(dimension, point, on);
      if (typeof item === 'string') return item;
      return { op: 'ac.dimension.replace', id: hit.id, item, label: 'Insert Dimension' };
    }
    if (action === 'dimWitness') {
      const witnessVal = witnessLength(dimension, point);
      if (witnessVal === null) return null;
      const fields = { Dimension: { witnessForm: 'Large', witnessVal } };
      return { op: 'modify', fields, label: 'Edit Witness Line' };
    }
    const edge = edgeUnder(pointer);
    const own = dimension.dimension && unitVector(dimension.dimension.direction);
    if (!edge || !own) return 'Click an edge of an element.';
    if (Math.abs(edge.x * own.y - edge.y * own.x) < PARALLEL) {
      return 'The dimension line is parallel to this edge already.';
    }
    const sense = edge.x * own.x + edge.y * own.y < 0 ? -1 : 1;
    const direction = roundPoint({ x: edge.x * sense, y: edge.y * sense });
    const fields = { Dimension: { direction, referencePoint: roundPoint(hit.at) } };
    return { op: 'modify', fields, label: 'Align Dimension' };
  }

  async function send(edit: EditSpec): Promise<void> {
    const outcome = await edits.runEdit(edit, [hit.id]);
    const created = replyOf(outcome)?.created ?? [];
    if (created.length === 0) return;
    // Archicad has replaced the dimension with a new one.
    store.getState().holdSelectionEcho(created);
    store.getState().setSelected(created);
  }

  function preview({ point, ...pointer }: ToolPointer): readonly PreviewShape[] {
    const dimension = element()?.dimension;
    const along = dimension && unitVector(dimension.direction);
    if (!dimension || !along) return [];
    if (action === 'dimInsert') {
      const distance = (point.x - hit.a.x) * along.x + (point.y - hit.a.y) * along.y;
      const foot = { x: hit.a.x + along.x * distance, y: hit.a.y + along.y * distance };
      return [
        { kind: 'path', points: [hit.a, foot, hit.b] },
        { kind: 'path', points: [point, foot], dash: true },
      ];
    }
    if (action === 'dimAlign') {
      const edge = edgeUnder({ point, ...pointer });
      const half = pointDistance(hit.a, hit.b) / 2 || 1;
      const at = (distance: number) => ({
        x: hit.at.x + (edge?.x ?? 0) * distance,
        y: hit.at.y + (edge?.y ?? 0) * distance,
      });
      return edge ? [{ kind: 'path', points: [at(-half), at(half)], dash: true }] : [];
    }
    const current = element();
    const length = (current && witnessLength(current, point)) ?? 0;
    return dimension.witnesses.flatMap(({ at, onLine }): PreviewShape[] => {
      const direction = unitVector({ x: onLine.x - at.x, y: onLine.y - at.y });
      const from = direction && { x: at.x + direction.x * length, y: at.y + direction.y * length };
      return from ? [{ kind: 'path', points: [from, onLine] }] : [];
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start: () => (element()?.dimension ? undefined : UNREAD),
    down(pointer) {
      cursor = pointer;
      const dimension = element();
      if (!dimension) {
        context.exit();
        return;
      }
      const isOnPoint = pointer.snap?.kind && POINT_SNAPS.includes(pointer.snap.kind);
      if (action === 'dimInsert' && !isOnPoint && isOnOtherDimension(pointer.raw)) {
        store.getState().setCanvasNotice('Merging dimensions needs a newer Archicad plugin.');
        return;
      }
      const edit = editTo(dimension, pointer);
      warning = typeof edit === 'string' ? edit : null;
      if (typeof edit === 'string') return;
      context.exit();
      if (edit) void send(edit);
    },
    move(pointer) {
      cursor = pointer;
    },
    snapFilter: (candidate) => candidate.element !== hit.id,
    overlay(surface) {
      drawSnapMarker(surface, hit.at);
      if (cursor) drawPreviewShapes(surface, preview(cursor), 'edit');
    },
    ui: () => ({ phase: action, hint: HINTS[action], warning }),
    onStoreChange: held.onStoreChange,
  };
}
