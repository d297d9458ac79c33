import { type RefObject, useRef } from 'react';
import type { TranscriptEntry } from '../model/transcriptItems';

interface StreamedAnswer {
  readonly key: string;
  /** Whether the user was reading the answer when it was finished. */
  isRead?: boolean;
}

/**
 * Returns the index of the answer that must stay in place while the steps above it collapse, or -1. This is the
 * last answer that was streamed while the thread was open, unless the user was reading older text above it.
 */
export function useHeldAnswer(
  entries: readonly TranscriptEntry[],
  scroller: RefObject<HTMLElement | null>,
  pinned: boolean,
): number {
  const streamed = useRef<StreamedAnswer>(undefined);
  const draft = entries.find(({ kind }) => kind === 'draft');
  if (draft) streamed.current = { key: draft.key };
  const answer = streamed.current;
  const index = entries.findIndex(({ kind, key }) => kind === 'assistant' && key === answer?.key);
  if (!answer || index < 0) return -1;
  // Measured before React changes the page: without animations, the steps collapse at once.
  answer.isRead ??= pinned || startsInUpperHalf(scroller.current);
  return answer.isRead ? index : -1;
}

function startsInUpperHalf(scroller: HTMLElement | null): boolean {
  const draft = scroller?.querySelector('.streamed-answer');
  if (!scroller || !draft) return false;
  const { top, height } = scroller.getBoundingClientRect();
  return draft.getBoundingClientRect().top < top + height / 2;
}
