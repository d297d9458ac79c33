import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import type { OpResult, Undoing } from './kinds';

/** For operations of which Archicad need not be asked anything first. */
export const undoneBy =
  <Op>(undo: (op: Op, result: OpResult) => readonly ArchicadOp[] | null) =>
  (op: Op) => ({ undo: (result: OpResult) => undo(op, result) });

export const deleteCreated = ({ created }: OpResult): readonly ArchicadOp[] =>
  created.length > 0 ? [{ op: 'ac.delete', ids: created }] : [];

/** For creations outside the model. What was made but not found again can't be deleted. */
export const deleteMade = (make: (guids: readonly string[]) => ArchicadOp) =>
  undoneBy((_op, { createdAttributes, failed }) => {
    if (createdAttributes.length > 0) return [make(createdAttributes.map(({ guid }) => guid))];
    return failed.length > 0 ? [] : null;
  });

type BringingBefore<Op extends { readonly before?: unknown }> = Op & Required<Pick<Op, 'before'>>;

const bringsBefore = <Op extends { readonly before?: unknown }>(op: Op): op is BringingBefore<Op> =>
  op.before !== undefined;

/** For operations that bring along what they replace. */
export const restoreBefore = <Op extends { readonly before?: unknown }>(
  make: (op: BringingBefore<Op>) => ArchicadOp,
) =>
  undoneBy((op: Op, { failed }) => {
    if (!bringsBefore(op)) return null;
    return failed.length > 0 ? [] : [make(op)];
  });

/** Nothing for an operation that changed nothing: Archicad takes no empty lists. */
export const undoIfChanged = (
  { ok }: OpResult,
  make: (ids: readonly string[]) => ArchicadOp,
): readonly ArchicadOp[] => (ok.length > 0 ? [make(ok)] : []);

/** One operation for all elements that have the same value, in the order in which the values first occur. */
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

/** Gives the elements that were changed their earlier values back, and leaves the refused ones alone. */
export function restoreValues<Value>(
  values: ReadonlyMap<string, Value>,
  { ok }: OpResult,
  make: (ids: readonly string[], value: Value) => ArchicadOp,
): readonly ArchicadOp[] {
  const changed = new Set(ok);
  return groupIdsByValue(new Map([...values].filter(([id]) => changed.has(id))), make);
}

/** The same for operations that write one value into each element and can write the old ones just as well. */
export const restoring = <Value>(
  values: ReadonlyMap<string, Value>,
  make: (ids: readonly string[], value: Value) => ArchicadOp,
): Undoing => ({ undo: (result) => restoreValues(values, result, make) });
