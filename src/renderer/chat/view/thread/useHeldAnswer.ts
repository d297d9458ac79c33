import { type RefObject, useEffect, useReducer, useRef } from 'react';
import type { TranscriptEntry } from '../model/transcriptItems';

/** Time in ms after which the steps of a run have collapsed, even on a busy machine. */
const COLLAPSED_MS = 2000;

interface StreamedAnswer {
  readonly key: string;
  /** Whether the user was reading the answer when it was finished. */
  isRead?: boolean;
}

/**
 * Returns the index of the answer that must stay in place while the steps above it collapse, or -1. This is an
 * answer that has just been streamed, unless the user was reading older text above it.
 */
export function useHeldAnswer(
  entries: readonly TranscriptEntry[],
  scroller: RefObject<HTMLElement | null>,
  pinned: boolean,
): number {
  const streamed = useRef<StreamedAnswer>(undefined);
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const draft = entries.find(({ kind }) => kind === 'draft');
  if (draft) streamed.current = { key: draft.key };
  const answer = streamed.current;
  const index = entries.findIndex(({ kind, key }) => kind === 'assistant' && key === answer?.key);
  // Measured before React changes the page: without animations, the steps collapse at once.
  if (answer && index >= 0) answer.isRead ??= pinned || startsInUpperHalf(scroller.current);
  const isHeld = index >= 0 && answer?.isRead === true;
  useEffect(() => {
    if (!isHeld) return;
    const timer = setTimeout(() => {
      streamed.current = undefined;
      drawAgain();
    }, COLLAPSED_MS);
    return () => clearTimeout(timer);
  }, [isHeld]);
  return isHeld ? index : -1;
}

function startsInUpperHalf(scroller: HTMLElement | null): boolean {
  const draft = scroller?.querySelector('.streamed-answer');
  if (!scroller || !draft) return false;
  const { top, height } = scroller.getBoundingClientRect();
  return draft.getBoundingClientRect().top < top + height / 2;
}
