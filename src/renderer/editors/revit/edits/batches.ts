import type {
  RevitChanges,
  RevitDeleteOp,
  RevitLocation,
  RevitLookupOp,
  RevitOp,
  RevitOpsBatch,
  RevitStateAfter,
  RevitStateBefore,
  RevitUpdateOp,
} from '../../../../shared/cad/revit/operations';
import type { RevitCreateSpec, RevitDocState, RevitEditSpec, RevitValue } from '../editorTypes';
import { revitElementsById } from '../store/readers';
import { revitEditLabel } from './labels';
import { type CreatedIds, sendableCreateOps } from './placementOps';

type Known = Pick<RevitDocState, 'details' | 'plan' | 'revision'>;
type Point = readonly [x: number, y: number, z: number];
type ChangeSpec = Exclude<RevitEditSpec, { readonly type: 'delete' }>;

const ROLL_BACK = { failure_policy: 'rollback_all', source: 'editor' } as const;

/** Throws a `PlacementRefError` if the placement refers to an element that was not created. */
export function buildRevitCreateBatch(
  spec: Pick<RevitCreateSpec, 'key' | 'label' | 'ops'>,
  { revision }: Pick<Known, 'revision'>,
  created: CreatedIds,
  viewPhase: number | null,
): RevitOpsBatch {
  return {
    key: spec.key,
    label: spec.label,
    expected: { revision },
    mode: 'apply',
    operations: sendableCreateOps(spec, created, viewPhase),
    options: { ...ROLL_BACK, insert_fittings: true, keep_connections: true, tolerance: 0.002 },
  };
}

export function buildRevitEditBatch(
  edit: RevitEditSpec,
  ids: readonly string[],
  known: Known,
  key: string,
): RevitOpsBatch {
  return {
    key,
    // The label is stored in the journal, from which the history is read later.
    label: revitEditLabel(edit, ids),
    expected: { revision: known.revision },
    mode: 'apply',
    operations: [buildRevitUpdateOp(edit, withoutCarried(edit, ids, known), known)],
    options: ROLL_BACK,
  };
}

/** Leaves out doors and windows that move with their wall. Revit would move them along the wall as well. */
function withoutCarried({ type }: RevitEditSpec, ids: readonly string[], { plan }: Known): readonly string[] {
  if (type !== 'move' && type !== 'rotate') return ids;
  const elements = revitElementsById(plan);
  const chosen = new Set(ids);
  return ids.filter((id) => !chosen.has(elements.get(id)?.opening?.owner ?? ''));
}

export function buildRevitLookupBatch(what: RevitLookupOp['what'], category?: string): RevitOpsBatch {
  const operation: RevitOp = { op: 'revit.lookup', what, ...(category !== undefined && { category }) };
  return { key: crypto.randomUUID(), mode: 'apply', operations: [operation] };
}

function buildRevitUpdateOp(
  edit: RevitEditSpec,
  ids: readonly string[],
  known: Known,
): RevitUpdateOp | RevitDeleteOp {
  const common = {
    key: crypto.randomUUID(),
    element_ids: ids.map(Number),
    before_expected: ids.map((id) => stateBefore(edit, id, known)),
  };
  if (edit.type === 'delete') return { op: 'revit.delete', ...common, cascade: edit.cascade };
  const elements = revitElementsById(known.plan);
  const expected = ids.map((id) => {
    // Revit moves doors and windows only along their wall, so where they will be is unknown.
    const location = elements.get(id)?.opening ? null : known.details.get(id)?.record?.location;
    return stateAfter(edit, location);
  });
  return {
    op: 'revit.update',
    ...common,
    changes: changesOf(edit),
    ...(expected.some((after) => after !== null) && { expected }),
    tolerance: edit.type === 'move' ? 0.002 : edit.type === 'rotate' ? 0.01 : 0.001,
  };
}

/**
 * Returns the state that the user has seen. Revit applies the edit only if the element is still in that
 * state.
 */
function stateBefore(edit: RevitEditSpec, id: string, { details, plan }: Known): RevitStateBefore {
  const record = details.get(id)?.record;
  const element = revitElementsById(plan).get(id);
  const unique_id = record?.unique_id || element?.uniqueId;
  return { ...(unique_id && { unique_id }), ...fieldsBefore() };

  function fieldsBefore(): RevitStateBefore {
    switch (edit.type) {
      case 'set': {
        const value = edit.seen === undefined ? record?.parameters[edit.key]?.value : edit.seen;
        return value === undefined ? {} : { parameters: { [edit.key]: { value } } };
      }
      case 'move':
      case 'rotate': {
        const location = placeOf(record?.location);
        return location ? { location } : {};
      }
      case 'type': {
        const typeId = record?.type?.id ?? element?.typeId;
        return typeof typeId === 'number' ? { type: { id: typeId } } : {};
      }
      case 'pin':
        // A record without a unique id is incomplete, so its `pinned` may be a default.
        return record && record.unique_id !== '' ? { pinned: record.pinned } : {};
      case 'delete':
        // Pinned elements are left out before, so Revit must refuse those that were pinned in the meantime.
        return { pinned: false };
      case 'workset':
      case 'text':
        return {};
    }
  }
}

function stateAfter(edit: ChangeSpec, location: RevitLocation | null | undefined): RevitStateAfter | null {
  switch (edit.type) {
    case 'set':
      return { parameters: { [edit.key]: { value: plainRevitValue(edit.value) } } };
    case 'type':
      return { type: { id: edit.typeId } };
    case 'pin':
      return { pinned: edit.pinned };
    case 'text':
      return { annotation: { text: edit.text } };
    case 'move': {
      const place = placeOf(location);
      if (!place) return null;
      const moved = (point: Point) =>
        point.map((value, at) => value + (edit.by[at] ?? 0)) as unknown as Point;
      return {
        location: 'point' in place ? { point: moved(place.point) } : { a: moved(place.a), b: moved(place.b) },
      };
    }
    case 'rotate':
    case 'workset':
      return null;
  }
}

function changesOf(edit: ChangeSpec): RevitChanges {
  switch (edit.type) {
    case 'set':
      return { set: { [edit.key]: edit.value } };
    case 'type':
      return { type: { id: edit.typeId } };
    case 'move':
      return { move: { by: edit.by } };
    case 'rotate':
      return {
        rotate: { angle_deg: edit.angleDeg, axis: { origin: edit.origin, direction: [0, 0, 1] } },
      };
    case 'pin':
      return { pin: edit.pinned };
    case 'workset':
      return { workset: { id: edit.id } };
    case 'text':
      return { text: edit.text };
  }
}

const plainRevitValue = (value: RevitValue): number | string =>
  typeof value === 'object' ? value.id : value;

/** Returns undefined for elements without a location. Curves are compared by their end points only. */
function placeOf(location: RevitLocation | null | undefined): RevitLocation | undefined {
  if (!location) return undefined;
  if ('point' in location) return { kind: 'point', point: location.point };
  const { kind, a, b } = location;
  return { kind, a, b };
}
