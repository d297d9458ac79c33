import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { followScrollBottom } from '../run/followScrollBottom';
import { type EarlierSteps, ThreadScroll } from './ThreadScroll';

/**
 * Distance in pixels above and below the thread's upper edge within which a run's first loaded step counts as
 * reached.
 */
const REACH = { above: 48, below: 320 };
/**
 * Time in ms without movement after which scrolling or expanding counts as finished. Slightly longer than the
 * gaps between two wheel events.
 */
const SETTLED_MS = 260;
/** Maximum time in ms that a row takes to expand, even on a busy machine. */
const EXPAND_MS = 1500;
/** Time in ms for which the view may keep moving after the user's last wheel event or key. */
const GLIDE_MS = 1000;
const SCROLL_KEYS: ReadonlySet<string> = new Set([
  'ArrowUp',
  'ArrowDown',
  'PageUp',
  'PageDown',
  'Home',
  'End',
  'Tab',
  ' ',
]);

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

    let settleTimer: ReturnType<typeof setTimeout> | undefined;
    const stopFollowing = followScrollBottom(box, inner, () => settleTimer === undefined && thread.resized());
    const waitUntilSettled = () => {
      clearTimeout(settleTimer);
      settleTimer = setTimeout(() => {
        settleTimer = undefined;
        thread.measure();
      }, SETTLED_MS);
    };
    // A row that the user expands must stay in view, instead of moving up because the thread follows its end.
    let stopExpanding = () => {};
    const toggled = ({ target }: Event) => {
      const row = target instanceof Element ? target.closest('[aria-expanded]')?.parentElement : null;
      if (!row) return;
      stopExpanding();
      waitUntilSettled();
      // Measured while the row is half expanded, the end could still seem to be in view, and the thread would
      // scroll to it.
      const sizes = new ResizeObserver(waitUntilSettled);
      sizes.observe(row);
      const timer = setTimeout(() => sizes.disconnect(), EXPAND_MS);
      stopExpanding = () => {
        clearTimeout(timer);
        sizes.disconnect();
      };
    };
    let userScrolledAt = Number.NEGATIVE_INFINITY;
    let isHeld = false;
    const scrolled = () => {
      const drifted = isHeld || performance.now() - userScrolledAt < GLIDE_MS ? null : thread.drifted();
      // Pauses following, because streamed text would pull the user back before they are far enough from the
      // end.
      if (drifted === null && thread.scrolled()) waitUntilSettled();
      else if (drifted && settleTimer === undefined) box.scrollTop = box.scrollHeight;
    };
    const noteUserScroll = () => {
      userScrolledAt = performance.now();
    };
    const pressed = ({ key }: KeyboardEvent) => {
      if (SCROLL_KEYS.has(key)) noteUserScroll();
    };
    // The pointer moves the scrollbar, or selects text beyond the edge.
    const held = ({ target }: Event) => {
      isHeld = !(target instanceof Element && target.closest('button'));
    };
    const released = () => {
      if (isHeld) noteUserScroll();
      isHeld = false;
    };
    const wheeled = (event: WheelEvent) => {
      noteUserScroll();
      thread.wheeled(event.deltaY);
    };
    box.addEventListener('scroll', scrolled, { passive: true });
    box.addEventListener('wheel', wheeled, { passive: true });
    inner.addEventListener('click', toggled, true);
    box.addEventListener('keydown', pressed);
    box.addEventListener('pointerdown', held);
    window.addEventListener('pointerup', released);
    return () => {
      stopFollowing();
      clearTimeout(settleTimer);
      box.removeEventListener('scroll', scrolled);
      box.removeEventListener('wheel', wheeled);
      inner.removeEventListener('click', toggled, true);
      box.removeEventListener('keydown', pressed);
      box.removeEventListener('pointerdown', held);
      window.removeEventListener('pointerup', released);
      stopExpanding();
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

function findEarlierSteps(scroller: Element, chatId: string, atTop: boolean): EarlierSteps | null {
  const edge = scroller.getBoundingClientRect().top;
  const sentinel = [...scroller.querySelectorAll<HTMLElement>('[data-history-sentinel]')].find((element) => {
    const distance = element.getBoundingClientRect().top - edge;
    return atTop || (distance >= -REACH.above && distance <= REACH.below);
  });
  const runId = sentinel?.dataset.runId;
  if (!runId) return null;
  // The run's last row is below all steps that are loaded, and streamed text doesn't move it.
  const rows = sentinel.parentElement?.querySelectorAll(':scope > [data-step]') ?? [];
  const below = [...rows].at(-1) ?? sentinel;
  const placeOf = () => below.getBoundingClientRect().top + scroller.scrollTop;
  const before = placeOf();
  return {
    async load() {
      await ChatSessionStore.getState().loadEarlier(chatId, runId);
      await new Promise(requestAnimationFrame);
    },
    shift: () => (below.isConnected ? placeOf() - before : 0),
  };
}
