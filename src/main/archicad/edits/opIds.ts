import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import type { OpResult } from './kinds';

/** What the journal calls a request; null for an empty one. */
export function archicadOpLabel(operations: readonly ArchicadOp[]): string | null {
  return operations.length > 1 ? 'ac.batch' : (operations[0]?.op ?? null);
}

/** In the order of what was asked for, so that a redo can find out what was made in place of what; or null. */
export function createdIdsForUndo(result: OpResult): readonly (string | null)[] | null {
  const { created, createdByItem, createdGroups, createdNavigatorItems, createdAttributes } = result;
  if (createdByItem) return createdByItem;
  if (result.createdUnordered) return created.length === 1 ? created : null;
  return [
    ...created,
    ...createdGroups,
    ...createdNavigatorItems,
    ...createdAttributes.map(({ guid }) => guid),
  ];
}
