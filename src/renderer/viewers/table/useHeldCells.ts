import { type RefObject, useEffect, useState } from 'react';

interface HeldCells {
  readonly rows: readonly number[];
  readonly columns: readonly number[];
}

const NONE: HeldCells = { rows: [], columns: [] };

/**
 * Where the selection begins and ends, by the cells' row numbers and columns. These must stay in the page when
 * they are scrolled out of view: the browser would move the selection's end to what is left.
 */
export function useHeldCells(rootRef: RefObject<HTMLElement | null>): HeldCells {
  const [held, setHeld] = useState(NONE);
  useEffect(() => {
    const follow = () => {
      const selection = document.getSelection();
      const cells = [selection?.anchorNode, selection?.focusNode].flatMap((node) => {
        const cell = (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>(
          'td[data-c]',
        );
        return cell && rootRef.current?.contains(cell) ? cell : [];
      });
      const now = {
        rows: cells.map(({ dataset }) => Number(dataset.r)),
        columns: cells.map(({ dataset }) => Number(dataset.c)),
      };
      setHeld((before) =>
        `${before.rows} ${before.columns}` === `${now.rows} ${now.columns}` ? before : now,
      );
    };
    document.addEventListener('selectionchange', follow);
    return () => document.removeEventListener('selectionchange', follow);
  }, [rootRef]);
  return held;
}
