import { useLayoutEffect, useMemo, useRef } from 'react';
import { useVisibleRows, type VisibleRows } from '../../layout/useVisibleRows';
import type { ExplorerState } from '../state/treeState';
import { ROW_HEIGHT } from './TreeIndent';
import { CREATE_ROW_KEY, flattenExplorerRows, type TreeRows } from './treeRows';

export interface ShownRows extends TreeRows, Pick<VisibleRows<HTMLDivElement>, 'ref'> {
  /**
   * Positions of the rows to draw. They are ordered by element and not from top to bottom, because moving an
   * element is slow and would take the focus from an input in it.
   */
  readonly drawn: readonly number[];
  /**
   * Number of elements that are reused for rows. A row that scrolls into view takes over the element of a row
   * that scrolled out, because creating new elements is too slow for one frame.
   */
  readonly slots: number;
}

/**
 * Returns the rows of the tree and which of them to draw: the visible ones and the one whose name is being
 * edited.
 */
export function useTreeRows(rootPath: string, state: ExplorerState): ShownRows {
  const { dirs, expanded, creating, renaming, selected, rootMissing } = state;
  // For a deleted folder, the tree shows no rows instead of claiming that the folder is empty.
  const unknown = rootMissing && !dirs[rootPath]?.entries.length;
  const tree = useMemo(
    (): TreeRows =>
      unknown ? { rows: [], positions: new Map() } : flattenExplorerRows(rootPath, dirs, expanded, creating),
    [unknown, rootPath, dirs, expanded, creating],
  );
  const { ref, first, end, reveal } = useVisibleRows(tree.rows.length, ROW_HEIGHT);

  const slots = useRef(1);
  const edited = creating ? CREATE_ROW_KEY : renaming;
  const wanted = edited ?? selected;
  const revealed = useRef<string | null>(null);
  useLayoutEffect(() => {
    const at = wanted === null ? -1 : tree.positions.get(wanted);
    // A new file is selected before its folder is read again, so its row may not exist yet.
    if (at === undefined || wanted === revealed.current) return;
    revealed.current = wanted;
    reveal(at);
  }, [wanted, tree, reveal]);

  slots.current = Math.max(slots.current, end - first);
  const count = slots.current;
  const editedAt = tree.positions.get(edited ?? '') ?? -1;
  const drawn = Array.from({ length: count }, (_, slot) => first + ((slot - (first % count) + count) % count))
    .filter((at) => at < end && at !== editedAt)
    .concat(editedAt < 0 ? [] : editedAt);
  return { ...tree, ref, drawn, slots: count };
}
