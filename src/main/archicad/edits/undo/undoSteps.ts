import type { ArchicadStory } from '../../../../shared/cad/archicad/answers/stories';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import type { WallOpenings } from '../kinds/wallOpenings';
import { uniqueIds } from '../replies';

/** One edit in the undo history. */
export interface UndoStep {
  readonly key: string;
  readonly label: string;
  /** Id of the worksheet in which the edit was made. */
  readonly databaseId?: string;
  /** Stories before the edit, to which the story numbers of its operations refer. Empty for worksheets. */
  readonly stories: readonly ArchicadStory[];
  readonly forward: readonly ArchicadOp[];
  /** Operations that undo the edit, in the order in which they run. Null if the edit can't be undone. */
  readonly inverse: readonly ArchicadOp[] | null;
  /** Operations to run once the step has left the history. */
  readonly cleanup: readonly ArchicadOp[];
  /** Ids of everything that the edit has touched or created. */
  readonly ids: readonly string[];
  /**
   * Ids that each operation has created, with null for failed items. An entry is null if the order of its ids
   * is unknown.
   */
  readonly created: readonly (readonly (string | null)[] | null)[];
  readonly unmatched: readonly string[];
  /** Doors and windows that were deleted together with their walls when the step was undone. */
  readonly openings?: WallOpenings;
  /** Counter of the journal after the edit. */
  readonly counterAfter: number;
  /** The reason why the step can't be redone. */
  readonly broken?: string;
}

type Pairs = readonly (readonly [old: string, now: string])[];

/** Maps ids to those that have replaced them, or to null if there is no replacement. */
export type NewIds = ReadonlyMap<string, string | null>;

/** Returns the final id for each replaced one, because an element may have been recreated several times. */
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

/**
 * Maps the ids that a step created originally to those that its redo has created. `openings` are the doors
 * and windows of the recreated walls, which have new ids as well.
 */
export function recreatedIds(old: UndoStep, now: UndoStep, openings: WallOpenings): NewIds {
  const ids = new Map<string, string | null>();
  const note = (id: string | null, successor: string | null) => {
    if (id && id !== successor) ids.set(id, successor);
  };
  old.created.forEach((list, index) => {
    const made = now.created[index];
    const isMatched = made?.length === list?.length;
    list?.forEach((id, item) => {
      note(id, (isMatched && made?.[item]) || null);
    });
  });
  for (const id of old.unmatched) note(id, null);
  for (const [wall, own] of old.openings ?? []) {
    const recreated = openings.get(ids.get(wall) ?? wall);
    for (const [position, id] of own) note(id, recreated?.get(position) ?? ids.get(id) ?? null);
  }
  return ids;
}

/**
 * Updates the ids in a step that follows a redone one. The step can't be redone if it needs an element that
 * was not recreated.
 */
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

function withIds(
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
  // The cast is safe, because only ids have changed.
  return { operation: changed(operation, '') as ArchicadOp, isBroken };
}
