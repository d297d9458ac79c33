import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import type { OpResult, Undoing } from '../kinds/operationKind';

/** Creates the inverse of an operation that needs no data from Archicad beforehand. */
export const undoneBy =
  <Op>(undo: (op: Op, result: OpResult) => readonly ArchicadOp[] | null) =>
  (op: Op) => ({ undo: (result: OpResult) => undo(op, result) });

export const deleteCreated = ({ created }: OpResult): readonly ArchicadOp[] =>
  created.length > 0 ? [{ op: 'ac.delete', ids: created }] : [];

/**
 * Creates the inverse of a creation outside the model, such as a property. It can't be undone if the new item
 * was not found.
 */
export const deleteMade = (make: (guids: readonly string[]) => ArchicadOp) =>
  undoneBy((_op, { createdAttributes, failed }) => {
    if (createdAttributes.length > 0) return [make(createdAttributes.map(({ guid }) => guid))];
    return failed.length > 0 ? [] : null;
  });

type BringingBefore<Op extends { readonly before?: unknown }> = Op & Required<Pick<Op, 'before'>>;

const bringsBefore = <Op extends { readonly before?: unknown }>(op: Op): op is BringingBefore<Op> =>
  op.before !== undefined;

/** Creates the inverse of an operation that includes the previous values. */
export const restoreBefore = <Op extends { readonly before?: unknown }>(
  make: (op: BringingBefore<Op>) => ArchicadOp,
) =>
  undoneBy((op: Op, { failed }) => {
    if (!bringsBefore(op)) return null;
    return failed.length > 0 ? [] : [make(op)];
  });

/** Returns no operation if nothing was changed, because Archicad rejects empty lists. */
export const undoIfChanged = (
  { ok }: OpResult,
  make: (ids: readonly string[]) => ArchicadOp,
): readonly ArchicadOp[] => (ok.length > 0 ? [make(ok)] : []);

/**
 * Returns one operation for each distinct value, ordered by its first occurrence. Elements with the same
 * value share one.
 */
function groupIdsByValue<Value>(
  values: ReadonlyMap<string, Value>,
  make: (ids: readonly string[], value: Value) => ArchicadOp,
): readonly ArchicadOp[] {
  const groups = new Map<string, { readonly value: Value; readonly ids: string[] }>();
  for (const [id, value] of values) {
    const text = JSON.stringify(value) ?? 'null';
    const group = groups.get(text);
    if (group) group.ids.push(id);
    else groups.set(text, { value, ids: [id] });
  }
  return [...groups.values()].map(({ ids, value }) => make(ids, value));
}

/** Restores the previous values of the elements that were changed. Refused elements are left alone. */
export function restoreValues<Value>(
  values: ReadonlyMap<string, Value>,
  { ok }: OpResult,
  make: (ids: readonly string[], value: Value) => ArchicadOp,
): readonly ArchicadOp[] {
  const changed = new Set(ok);
  return groupIdsByValue(new Map([...values].filter(([id]) => changed.has(id))), make);
}

/**
 * Creates the inverse of an operation that writes a value to each element, and can write the previous values
 * as well.
 */
export const restoring = <Value>(
  values: ReadonlyMap<string, Value>,
  make: (ids: readonly string[], value: Value) => ArchicadOp,
): Undoing => ({ undo: (result) => restoreValues(values, result, make) });
