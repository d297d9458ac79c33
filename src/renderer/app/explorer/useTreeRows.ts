import { useLayoutEffect, useMemo, useRef } from 'react';
import { useVisibleRows, type VisibleRows } from '../layout/useVisibleRows';
import { ROW_HEIGHT } from './TreeIndent';
import { CREATE_ROW_KEY, flattenExplorerRows, type TreeRows } from './treeRows';
import type { ExplorerState } from './treeState';

export interface ShownRows extends TreeRows, Pick<VisibleRows<HTMLDivElement>, 'ref'> {
  /**
   * The positions of the rows to draw. They come in the order of their elements and not from top to bottom, as
   * an element that is moved costs time, and an input in it would lose the focus.
   */
  readonly drawn: readonly number[];
  /**
   * So many elements take turns in showing rows: a row that scrolls into view takes over that of one which has
   * left, since making new ones is too slow for a frame.
   */
  readonly slots: number;
}

/** The rows of the tree, and which to draw: those in view, and the one whose name is being typed. */
export function useTreeRows(rootPath: string, state: ExplorerState): ShownRows {
  const { dirs, expanded, creating, renaming, selected, rootMissing } = state;
  // Of a folder that has gone nobody can say that it is empty.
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
    // A new file is selected before its folder has been read again, so its row may be still to come.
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
