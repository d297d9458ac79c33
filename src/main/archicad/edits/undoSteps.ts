import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import { isRecord } from '../../../shared/isRecord';
import { uniqueIds } from './replies';

/** One edit in the history. */
export interface UndoStep {
  readonly key: string;
  readonly label: string;
  /** The worksheet that it was made in. */
  readonly databaseId?: string;
  readonly forward: readonly ArchicadOp[];
  /** In the order to run; null when nobody can take the step back. */
  readonly inverse: readonly ArchicadOp[] | null;
  /** What has to be done once the step has left the history. */
  readonly cleanup: readonly ArchicadOp[];
  /** Of all that it touched or made. */
  readonly ids: readonly string[];
  /** What each operation made, null for what failed; null in all where nobody knows which is which. */
  readonly created: readonly (readonly (string | null)[] | null)[];
  readonly unmatched: readonly string[];
  /** Where the journal stood after it. */
  readonly counterAfter: number;
  /** Why it can't be done again. */
  readonly broken?: string;
}

type Pairs = readonly (readonly [old: string, now: string])[];

/** Ids to those that have taken their place; null for what has gone. */
export type NewIds = ReadonlyMap<string, string | null>;

/** An element may have been made again more than once; only the last of its ids counts. */
export function finalIds(pairs: Pairs): ReadonlyMap<string, string> {
  const next = new Map(pairs.map(([old, now]) => [old, now]));
  const lastOf = (id: string) => {
    let last = id;
    for (let hop = 0; hop < next.size; hop += 1) last = next.get(last) ?? last;
    return last;
  };
  return new Map([...next.keys()].map((id) => [id, lastOf(id)]));
}

export function withReplacedIds(step: UndoStep, ids: ReadonlyMap<string, string>): UndoStep {
  const renamed = (id: string) => ids.get(id) ?? id;
  const inOperations = (operations: readonly ArchicadOp[]) =>
    operations.map((op) => withIds(op, ids).operation);
  return {
    ...step,
    forward: inOperations(step.forward),
    inverse: step.inverse && inOperations(step.inverse),
    ids: uniqueIds(step.ids.map(renamed)),
    created: step.created.map((list) => (list ? list.map((id) => id && renamed(id)) : null)),
    unmatched: step.unmatched.map(renamed),
  };
}

/** What was made in place of what, when a step was done again. */
export function recreatedIds(old: UndoStep, now: UndoStep): NewIds {
  const ids = new Map<string, string | null>();
  const note = (id: string | null, successor: string | null) => {
    if (id && id !== successor) ids.set(id, successor);
  };
  old.created.forEach((list, place) => {
    const made = now.created[place];
    const isMatched = made?.length === list?.length;
    list?.forEach((id, item) => {
      note(id, (isMatched && made?.[item]) || null);
    });
  });
  for (const id of old.unmatched) note(id, null);
  return ids;
}

/** For a step that comes after one that was done again. It is broken when it needs what wasn't made. */
export function afterRedo(step: UndoStep, ids: NewIds): UndoStep {
  const changed = step.forward.map((op) => withIds(op, ids));
  const broken = changed.some(({ isBroken }) => isBroken)
    ? 'an element it changes was not made again'
    : step.broken;
  return {
    ...step,
    forward: changed.map(({ operation }) => operation),
    ids: step.ids.flatMap((id) => {
      const now = ids.get(id);
      return now === null ? [] : [now ?? id];
    }),
    ...(broken !== undefined && { broken }),
  };
}

const ID_LISTS = ['ids', 'itemIds', 'groupIds', 'hostIds'];

export function withIds(
  operation: ArchicadOp,
  ids: NewIds,
): { readonly operation: ArchicadOp; readonly isBroken: boolean } {
  let isBroken = false;
  const fewest = operation.op === 'ac.group' ? 2 : 1;
  const isGone = (value: unknown) => typeof value === 'string' && ids.get(value) === null;
  const changed = (value: unknown, field: string): unknown => {
    if (typeof value === 'string') {
      if (isGone(value)) isBroken = true;
      return ids.get(value) ?? value;
    }
    if (Array.isArray(value)) {
      const kept = value.filter((entry) => !isGone(entry));
      const isPair = field === 'pairs' && value.every((entry) => typeof entry === 'string');
      if (kept.length < value.length && (isPair || (ID_LISTS.includes(field) && kept.length < fewest))) {
        isBroken = true;
      }
      return kept.map((entry) => changed(entry, field));
    }
    if (!isRecord(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([name, entry]) => [name, changed(entry, name)]));
  };
  // Only ids change their values, so it stays an operation of its kind.
  return { operation: changed(operation, '') as ArchicadOp, isBroken };
}
