import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import type { OpResult } from './kinds';

/** The elements whose changes by others would make the operation wrong. */
export function archicadOpTouchedIds(op: ArchicadOp): readonly string[] {
  switch (op.op) {
    case 'ac.untrim':
      return [
        ...new Set([...(op.pairs ?? []).flatMap(({ id, trimmer }) => [id, trimmer]), ...(op.elements ?? [])]),
      ];
    case 'ac.solidLink':
    case 'ac.solidUnlink':
      return [...new Set(op.links.flatMap(({ target, operator }) => [target, operator]))];
    case 'ac.option.move':
      return op.pairs.map(({ id }) => id);
    case 'ac.create':
      return op.hostIds ?? [];
    case 'ac.dimension.replace':
      return [op.id];
    case 'ac.modify':
      return [...op.ids, ...(op.hostIds ?? [])];
    default:
      return 'ids' in op ? op.ids : [];
  }
}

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
