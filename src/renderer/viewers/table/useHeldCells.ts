import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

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
    // A scroll right after a click comes before the notice of the selection, and takes rows out of the page.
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
