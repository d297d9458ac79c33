import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { type CellArea, cellAround, coversTable, isSingle, selectedArea } from './tableCellRange';

interface HeldCells {
  /**
   * Rows and columns of the cells where the selection begins and ends. These cells must stay in the page when
   * they are scrolled out of view, or the browser moves the ends of the selection to other cells.
   */
  readonly rows: readonly number[];
  readonly columns: readonly number[];
  /** Selected cells, if the table has to mark them because the browser would mark others, too. */
  readonly marked: CellArea | null;
}

const NONE: HeldCells = { rows: [], columns: [], marked: null };

/** Follows the selection in a table. */
export function useHeldCells(rootRef: RefObject<HTMLElement | null>): HeldCells {
  const [held, setHeld] = useState(NONE);
  useEffect(() => {
    const follow = () => {
      const selection = document.getSelection();
      const cells = [selection?.anchorNode, selection?.focusNode].flatMap((node) => {
        return cellAround(node, rootRef.current) ?? [];
      });
      const now = {
        rows: cells.map(({ dataset }) => Number(dataset.r)),
        columns: cells.map(({ dataset }) => Number(dataset.c)),
        marked: markedArea(rootRef.current, selection),
      };
      setHeld((before) => (JSON.stringify(before) === JSON.stringify(now) ? before : now));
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
  return held;
}

function markedArea(root: Element | null, selection: Selection | null): CellArea | null {
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
  if (!root || !range || range.collapsed || !root.contains(range.commonAncestorContainer)) return null;
  const area = coversTable(range, root) ? null : selectedArea(range, root);
  return area && isSingle(area) ? null : area;
}
