import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

interface HeldCells {
  readonly rows: readonly number[];
  readonly columns: readonly number[];
}

const NONE: HeldCells = { rows: [], columns: [] };

/**
 * Returns the rows and columns of the cells where the selection begins and ends. These cells must stay in the
 * page when they are scrolled out of view, or the browser moves the ends of the selection to other cells.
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
