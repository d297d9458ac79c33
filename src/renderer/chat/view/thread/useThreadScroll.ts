import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { START_IN_VIEW } from '../gates/useStartInView';
import { followScrollBottom } from '../run/followScrollBottom';
import { findEarlierSteps } from './findEarlierSteps';
import { ThreadScroll } from './ThreadScroll';
import { watchScrollInput } from './watchScrollInput';

/** Maximum time in ms that a row takes to expand, even on a busy machine. */
const EXPAND_MS = 1500;

export interface ThreadScrollOptions {
  readonly chatId: string;
  readonly historyLoaded: boolean;
  readonly onScrolledChange?: (scrolled: boolean) => void;
}

export interface ThreadScrollView {
  readonly scroller: RefObject<HTMLDivElement | null>;
  readonly content: RefObject<HTMLDivElement | null>;
  readonly pinned: boolean;
  scrollToBottom(): void;
}

/** Connects a `ThreadScroll` to the elements of the thread. */
export function useThreadScroll({
  chatId,
  historyLoaded,
  onScrolledChange,
}: ThreadScrollOptions): ThreadScrollView {
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const scroll = useRef<ThreadScroll>(null);
  const [pinned, setPinned] = useState(true);
  const report = useRef(onScrolledChange);
  report.current = onScrolledChange;

  useLayoutEffect(() => {
    const box = scroller.current;
    const inner = content.current;
    if (!box || !inner) return;
    const thread = new ThreadScroll(box, (atTop) => findEarlierSteps(box, chatId, atTop), {
      onPinned: setPinned,
      onScrolled: (scrolled) => report.current?.(scrolled),
    });
    scroll.current = thread;
    setPinned(true);
    report.current?.(false);

    const listening = new AbortController();
    const { signal } = listening;
    const hasInput = watchScrollInput(box, signal);
    box.addEventListener('scroll', () => thread.scrolled(hasInput()), { passive: true, signal });
    box.addEventListener('wheel', ({ deltaY }) => thread.wheeled(deltaY), { passive: true, signal });
    inner.addEventListener(START_IN_VIEW, thread.pause, { signal });
    watchToggledRows(inner, thread.pause, signal);
    const stopFollowing = followScrollBottom(box, inner, thread.resized);
    return () => {
      listening.abort();
      stopFollowing();
      thread.dispose();
    };
  }, [chatId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the end again once a chat has loaded.
  useEffect(() => scroll.current?.pin(), [chatId, historyLoaded]);

  return {
    scroller,
    content,
    pinned,
    scrollToBottom: () => scroll.current?.pin(motionAllowed() ? 'smooth' : 'instant'),
  };
}

function motionAllowed(): boolean {
  return !matchMedia('(prefers-reduced-motion: reduce)').matches;
}

/**
 * Calls `pause` while a row that the user has clicked expands or collapses. The row must stay in view, instead
 * of moving up because the thread follows its end.
 */
function watchToggledRows(content: HTMLElement, pause: () => void, signal: AbortSignal): void {
  // Measured while the row is half expanded, the end could still seem to be in view, and the thread would
  // scroll to it.
  const sizes = new ResizeObserver(pause);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const forget = () => {
    clearTimeout(timer);
    sizes.disconnect();
  };
  const toggled = ({ target }: Event) => {
    const row = target instanceof Element ? target.closest('[aria-expanded]')?.parentElement : null;
    if (!row) return;
    forget();
    pause();
    sizes.observe(row);
    timer = setTimeout(forget, EXPAND_MS);
  };
  content.addEventListener('click', toggled, { capture: true, signal });
  signal.addEventListener('abort', forget);
}
