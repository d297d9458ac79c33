import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { type CellArea, cellAround, coversTable, isSingle, selectedArea } from './tableCellRange';

interface TableSelection {
  /**
   * Numbers of the rows and indexes of the columns where the selection begins and ends. Their cells must stay in
   * the page when they are scrolled out of view, or the browser moves the ends of the selection to other cells.
   */
  readonly heldRows: readonly number[];
  readonly heldColumns: readonly number[];
  /** Selected cells, if the table has to mark them because the browser would mark others, too. */
  readonly marked: CellArea | null;
}

const NONE: TableSelection = { heldRows: [], heldColumns: [], marked: null };

/** Follows the selection in a table. */
export function useTableSelection(rootRef: RefObject<HTMLElement | null>): TableSelection {
  const [selected, setSelected] = useState(NONE);
  useEffect(() => {
    const follow = () => {
      const selection = document.getSelection();
      const cells = [selection?.anchorNode, selection?.focusNode].flatMap(
        (node) => cellAround(node, rootRef.current) ?? [],
      );
      const now = {
        heldRows: cells.map(({ dataset }) => Number(dataset.r)),
        heldColumns: cells.map(({ dataset }) => Number(dataset.c)),
        marked: markedArea(rootRef.current, selection),
      };
      setSelected((before) => (JSON.stringify(before) === JSON.stringify(now) ? before : now));
    };
    // A scroll right after a click removes rows before the `selectionchange` event arrives.
    const beforeScroll = () => flushSync(follow);
    document.addEventListener('selectionchange', follow);
    document.addEventListener('scroll', beforeScroll, { capture: true, passive: true });
    return () => {
      document.removeEventListener('selectionchange', follow);
      document.removeEventListener('scroll', beforeScroll, { capture: true });
    };
  }, [rootRef]);
  return selected;
}

function markedArea(root: Element | null, selection: Selection | null): CellArea | null {
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
  if (!root || !range || range.collapsed || !root.contains(range.commonAncestorContainer)) return null;
  const area = coversTable(range, root) ? null : selectedArea(range, root);
  return area && isSingle(area) ? null : area;
}
