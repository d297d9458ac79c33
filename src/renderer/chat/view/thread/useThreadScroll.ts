import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { followScrollBottom } from '../run/followScrollBottom';
import { type EarlierSteps, ThreadScroll } from './ThreadScroll';

/** How far above and below the thread's upper edge a run's first loaded step counts as reached. */
const REACH = { above: 48, below: 320 };
/** A little longer than the wheel stands still between two turns, or a row between two steps of unfolding. */
const STANDSTILL_MS = 260;
/** A row unfolds for as long at the most, on a busy machine as well. */
const UNFOLD_MS = 1500;
/** A hand that scrolls still moves the view so long after its last turn or key. */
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

/** Ties a `ThreadScroll` to the thread's elements. */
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

    let standstill: ReturnType<typeof setTimeout> | undefined;
    const stopFollowing = followScrollBottom(box, inner, () => standstill === undefined && thread.resized());
    const standStill = () => {
      clearTimeout(standstill);
      standstill = setTimeout(() => {
        standstill = undefined;
        thread.measure();
      }, STANDSTILL_MS);
    };
    // What the person opens must stay under their eyes, not run away upwards with the end of the thread.
    let stopUnfolding = () => {};
    const toggled = ({ target }: Event) => {
      const row = target instanceof Element ? target.closest('[aria-expanded]')?.parentElement : null;
      if (!row) return;
      stopUnfolding();
      standStill();
      // Measured half unfolded, it could seem to end in view, and the thread would run to its end after all.
      const sizes = new ResizeObserver(standStill);
      sizes.observe(row);
      const timer = setTimeout(() => sizes.disconnect(), UNFOLD_MS);
      stopUnfolding = () => {
        clearTimeout(timer);
        sizes.disconnect();
      };
    };
    let handAt = Number.NEGATIVE_INFINITY;
    let isHeld = false;
    const scrolled = () => {
      const drifted = isHeld || performance.now() - handAt < GLIDE_MS ? null : thread.drifted();
      // Text that streams in would pull them back before they are far enough from the end to be let go.
      if (drifted === null && thread.scrolled()) standStill();
      else if (drifted && standstill === undefined) box.scrollTop = box.scrollHeight;
    };
    const byHand = () => {
      handAt = performance.now();
    };
    const pressed = ({ key }: KeyboardEvent) => {
      if (SCROLL_KEYS.has(key)) byHand();
    };
    // On the scrollbar, or while text is selected beyond the edge.
    const held = ({ target }: Event) => {
      isHeld = !(target instanceof Element && target.closest('button'));
    };
    const released = () => {
      if (isHeld) byHand();
      isHeld = false;
    };
    const wheeled = (event: WheelEvent) => {
      byHand();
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
      clearTimeout(standstill);
      box.removeEventListener('scroll', scrolled);
      box.removeEventListener('wheel', wheeled);
      inner.removeEventListener('click', toggled, true);
      box.removeEventListener('keydown', pressed);
      box.removeEventListener('pointerdown', held);
      window.removeEventListener('pointerup', released);
      stopUnfolding();
    };
  }, [chatId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each chat starts at its end, and again once it is loaded.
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
  // The run's last row stands below everything that comes in, and streaming can't move it.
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
