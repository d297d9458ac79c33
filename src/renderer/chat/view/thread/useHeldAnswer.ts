import { type RefObject, useEffect, useReducer, useRef } from 'react';
import type { TranscriptEntry } from '../model/transcriptItems';

/** Time in ms after which the steps of a run have collapsed, even on a busy machine. */
const COLLAPSED_MS = 2000;

interface StreamedAnswer {
  readonly key: string;
  /** Whether the user was reading the answer when it was finished. */
  isRead?: boolean;
  minHeight?: string;
  /** Height of the thread in pixels after the steps above the answer have collapsed. */
  collapsedHeight?: number;
}

export interface HeldAnswer {
  /** Index of the answer, or -1. The browser keeps it in place by scrolling. */
  readonly index: number;
  /**
   * Minimum height of the thread. It keeps the answer in place where the browser can't scroll far enough: the text
   * above the steps moves down instead.
   */
  readonly minHeight: string | undefined;
  /**
   * Empty space above the thread, which replaces `minHeight` once the steps have collapsed. Rows that the user expands
   * then grow downwards, and stay under the pointer.
   */
  readonly spaceAbove: string | undefined;
}

/**
 * Finds the answer that must stay in place while the steps above it collapse. This is an answer that has just been
 * streamed, unless the user was reading older text above it.
 */
export function useHeldAnswer(
  entries: readonly TranscriptEntry[],
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  pinned: boolean,
): HeldAnswer {
  const streamed = useRef<StreamedAnswer>(undefined);
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const draft = entries.find(({ kind }) => kind === 'draft');
  if (draft) streamed.current = { key: draft.key };
  const answer = streamed.current;
  const index = entries.findIndex(({ kind, key }) => kind === 'assistant' && key === answer?.key);
  if (answer && index >= 0) {
    // Measured before React changes the page: without animations, the steps collapse at once.
    answer.isRead ??= pinned || startsInUpperHalf(scroller.current);
    answer.minHeight ??= answer.isRead ? heightBelowTop(scroller.current, content.current) : '';
    // The next message moves the text anyway.
    if (index < entries.length - 1) answer.minHeight = '';
  }
  const { minHeight, collapsedHeight } = (index >= 0 && answer) || {};
  const isHeld = index >= 0 && answer?.isRead === true && collapsedHeight === undefined;
  useEffect(() => {
    const thread = content.current;
    if (!isHeld || !thread) return;
    const release = () => {
      if (streamed.current) streamed.current.collapsedHeight = thread.getBoundingClientRect().height;
      drawAgain();
    };
    const timer = setTimeout(release, COLLAPSED_MS);
    // The click may expand a row, which must then grow downwards.
    thread.addEventListener('click', release, { capture: true });
    return () => {
      clearTimeout(timer);
      thread.removeEventListener('click', release, { capture: true });
    };
  }, [isHeld, content]);
  if (isHeld) return { index, minHeight, spaceAbove: undefined };
  const spaceAbove = minHeight && `max(0px, ${minHeight} - ${collapsedHeight}px)`;
  return { index: -1, minHeight: undefined, spaceAbove };
}

/**
 * Returns the height of the thread without what is scrolled out of view at its top. It shrinks with the view, so that
 * the user can't scroll to an empty space above the thread.
 */
function heightBelowTop(scroller: HTMLElement | null, content: HTMLElement | null): string {
  if (!scroller || !content) return '';
  const { top, bottom } = scroller.getBoundingClientRect();
  const end = content.getBoundingClientRect().bottom;
  return `min(${end - top}px, 100cqh + ${Math.max(0, end - bottom)}px)`;
}

function startsInUpperHalf(scroller: HTMLElement | null): boolean {
  const draft = scroller?.querySelector('.streamed-answer');
  if (!scroller || !draft) return false;
  const { top, height } = scroller.getBoundingClientRect();
  return draft.getBoundingClientRect().top < top + height / 2;
}
