import type { ElementFields } from '../../../../shared/cad/archicad/elementFields';
import { type ArchicadOp, type OpParameter, subjectOfOp } from '../../../../shared/cad/archicad/operations';
import type { PlanDocument } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import type { EditSpec, EditSpecOf, EditStep } from '../editorTypes';

type Ids = readonly string[];
type Fields = Readonly<Record<string, unknown>>;

/** Returns the type of each element, keyed by id. Elements that the plan doesn't contain are missing. */
export function elementTypesOf(plan: PlanDocument | null, ids: Ids): ReadonlyMap<string, string> {
  const requested = new Set(ids);
  const found = plan?.elements.filter(({ guid }) => requested.has(guid)) ?? [];
  return new Map(found.map(({ guid, type }) => [guid, type]));
}

/**
 * Returns the operations for the core. `ids` are used for operations that name no elements. The result is
 * empty if the edit applies to none of them.
 */
export function operationsOf(
  spec: EditStep,
  ids: Ids,
  types: ReadonlyMap<string, string>,
): readonly ArchicadOp[] {
  switch (spec.op) {
    case 'modify':
      return Object.entries(spec.fields).flatMap(([elementType, fields]) => {
        const ofType = ids.filter((id) => types.get(id) === elementType);
        const isEmpty = ofType.length === 0 || Object.keys(fields).length === 0;
        return isEmpty ? [] : [{ op: 'ac.modify' as const, elementType, ids: ofType, fields }];
      });
    case 'batch':
      return spec.specs.flatMap((each) => operationsOf(each, ids, types));
    case 'create': {
      const { kind, items, hostIds = [], then = [] } = spec;
      return [{ op: 'ac.create', kind, items, ...(hostIds.length > 0 && { hostIds }) }, ...then];
    }
    default: {
      const { label, named, keepSelection, ...op } = spec;
      // TypeScript can't infer that all remaining operations are already complete.
      return [(subjectOfOp(op.op) === 'elements' ? { ids, ...op } : op) as ArchicadOp];
    }
  }
}

export type TransformSpec = EditSpecOf<'ac.move' | 'ac.rotate' | 'ac.mirror' | 'ac.multiply'>;

export function isTransformSpec(spec: EditStep): spec is TransformSpec {
  return ['ac.move', 'ac.rotate', 'ac.mirror', 'ac.multiply'].includes(spec.op);
}

/** Whether the edit moves its elements instead of copying them. */
export function isMovement(
  spec: EditStep,
): spec is EditSpecOf<'ac.move' | 'ac.rotate' | 'ac.mirror' | 'ac.paste'> {
  if (spec.op === 'ac.paste') return spec.cut === true;
  return isTransformSpec(spec) && spec.op !== 'ac.multiply' && !spec.copy;
}

/** Whether the edit changes the shape of its elements. */
export function isReshaping(spec: EditStep): boolean {
  if (spec.op === 'batch') return spec.specs.some(isReshaping);
  return spec.op === 'ac.geom' || spec.op === 'ac.dimension.replace';
}

/** Whether the edit replaces a whole outline or dimension, and with it all that others have changed there. */
export function replacesShape(spec: EditStep): boolean {
  if (spec.op === 'batch') return spec.specs.some(replacesShape);
  if (spec.op === 'ac.dimension.replace') return true;
  if (spec.op !== 'ac.geom' || spec.command !== 'setGeometry') return false;
  return ['polygonOutline', 'coordinates', 'holes'].some((field) => field in spec.fields);
}

/** Returns the edit for a later run, in which it selects its copies and no dialog shows why it was refused. */
export function forLaterRun(spec: EditSpec): EditSpec {
  if (spec.op === 'batch') {
    const { isShownByCaller, ...rest } = spec;
    return rest;
  }
  if (!('keepSelection' in spec)) return spec;
  const { keepSelection, ...rest } = spec;
  return rest;
}

/** Whether the edit applies to elements but doesn't name them. */
export function specNeedsElements(spec: EditStep): boolean {
  if (spec.op === 'batch') return spec.specs.some(specNeedsElements);
  if (spec.op === 'create') return false;
  return spec.op === 'modify' || (subjectOfOp(spec.op) === 'elements' && !('ids' in spec));
}

/** Whether the edit changes the project instead of elements. Such an edit is never sent to a worksheet. */
export function isOfProject(spec: EditStep): boolean {
  if (spec.op === 'batch') return spec.specs.every(isOfProject);
  return spec.op !== 'create' && spec.op !== 'modify' && subjectOfOp(spec.op) === 'project';
}

/**
 * Changes an opening in its wall. The edit is refused as stale if the wall has been changed in the meantime.
 */
export function modifyOpForHost(
  elementType: string,
  ids: Ids,
  hostId: string,
  fields: ElementFields,
): ArchicadOp<'ac.modify'> {
  return { op: 'ac.modify', elementType, ids, fields, hostIds: [hostId] };
}

export interface ReshapedOpening {
  readonly id: string;
  readonly elementType: string;
  readonly centerOffset: number;
}

/** Changes the shape of a wall. `openings` contains the new positions of its doors and windows. */
export function wallReshapeSpec(
  wallId: string,
  fields: Fields,
  openings: readonly ReshapedOpening[],
  label: string,
): EditSpec {
  return {
    op: 'batch',
    label,
    specs: [
      { op: 'ac.geom', ids: [wallId], command: 'setGeometry', fields },
      ...openings.map(({ id, elementType, centerOffset }) =>
        modifyOpForHost(elementType, [id], wallId, { centerOffset }),
      ),
    ],
  };
}

export const emptyBatchSpec = (): EditSpec => ({ op: 'batch', specs: [] });

/**
 * Merges two sets of fields. Nested records are merged, too; all other values of `b` replace those of `a`.
 */
export function mergeFieldSets(a: Fields, b: Fields): Fields {
  const merged: Record<string, unknown> = { ...a };
  for (const [key, value] of Object.entries(b)) {
    const before = merged[key];
    merged[key] = isRecord(before) && isRecord(value) ? { ...before, ...value } : value;
  }
  return merged;
}

/** Combines edits that set fields. If two edits set the same field, the later one takes precedence. */
export function mergeEditSpecs(specs: readonly EditSpec[]): readonly EditSpec[] {
  const merged: EditSpec[] = [];
  for (const spec of specs) {
    const at = canMerge(spec) ? merged.findIndex((other) => other.op === spec.op && canMerge(other)) : -1;
    const before = merged[at];
    if (before) merged[at] = mergedSpec(before, spec);
    else merged.push(spec);
  }
  return merged;
}

const canMerge = (spec: EditSpec): boolean =>
  ['ac.header', 'modify', 'ac.gdl', 'ac.marker'].includes(spec.op) && !('ids' in spec);

function mergedSpec(a: EditSpec, b: EditSpec): EditSpec {
  if (a.op === 'ac.header' && b.op === 'ac.header') return { op: 'ac.header', set: { ...a.set, ...b.set } };
  if (a.op === 'modify' && b.op === 'modify') {
    const fields: Record<string, Fields> = { ...a.fields };
    for (const [type, set] of Object.entries(b.fields)) {
      fields[type] = mergeFieldSets(fields[type] ?? {}, set);
    }
    return { op: 'modify', fields };
  }
  if ((a.op === 'ac.gdl' || a.op === 'ac.marker') && a.op === b.op) {
    const params = new Map<string, OpParameter>();
    for (const param of [...a.params, ...b.params]) {
      params.delete(param.name);
      params.set(param.name, param);
    }
    return { op: a.op, params: [...params.values()] };
  }
  return b;
}
