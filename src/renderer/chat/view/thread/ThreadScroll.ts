/** Distances in pixels. */
const NEAR_TOP = 4;
const NEAR_BOTTOM = 80;
const AT_BOTTOM = 2;
const LEAVES_HOLD = 24;
/**
 * Time in ms without movement after which scrolling or expanding counts as finished. Slightly longer than the
 * gaps between two wheel events.
 */
const SETTLED_MS = 260;

export type ScrollBox = Pick<Element, 'scrollTop' | 'scrollHeight' | 'clientHeight' | 'scrollTo'>;

/** A position in the thread above which a run has more steps to load. */
export interface EarlierSteps {
  load(): Promise<void>;
  /**
   * Returns the distance in pixels by which the text below this position has moved down since it was found.
   */
  shift(): number;
}

export interface ThreadScrollEvents {
  readonly onPinned: (pinned: boolean) => void;
  /** Called with whether the thread's first line is out of view. */
  readonly onScrolled: (scrolled: boolean) => void;
}

/**
 * Decides how a thread scrolls. It follows its end until the user scrolls away, and loads earlier steps when
 * the user scrolls up to them, without moving the text being read.
 */
export class ThreadScroll {
  #pinned = true;
  #scrolled = false;
  #lastTop = 0;
  #lastHeight = 0;
  /** Whether the text has become shorter since the last scroll event, and the view has moved up with it. */
  #shrunk = false;
  /** Ends a pause in which the thread doesn't follow its end. */
  #pause: ReturnType<typeof setTimeout> | undefined;
  #loading = false;
  /** Scroll position after earlier steps were loaded. More are only loaded once the user is well above it. */
  #holdTop: number | null = null;
  #earlierLoaded = false;

  constructor(
    readonly box: ScrollBox,
    readonly findEarlier: (atTop: boolean) => EarlierSteps | null,
    readonly events: ThreadScrollEvents,
  ) {}

  follows(): boolean {
    return this.#pinned && !this.#earlierLoaded;
  }

  /** Handles a new size of the text or the window. Returns whether to scroll to the end. */
  readonly resized = (): boolean => {
    if (this.#pause !== undefined) return false;
    this.#noteHeight();
    // If the end is in view there is nothing to scroll, and no scroll event will report it.
    if (this.#distance() <= AT_BOTTOM) this.#setPinned(true);
    return this.follows();
  };

  /** Scrolls to the end and follows it. */
  pin(behavior: ScrollBehavior = 'instant'): void {
    // A pause that ended during smooth scrolling would find the view away from the end.
    this.#endPause();
    this.#earlierLoaded = false;
    this.#holdTop = null;
    this.box.scrollTo({ top: this.box.scrollHeight, behavior });
    this.#setPinned(true);
  }

  /** Stops following until nothing has moved for a moment, then checks whether the view is at the end. */
  readonly pause = (): void => {
    this.#endPause();
    this.#pause = setTimeout(() => {
      this.#pause = undefined;
      this.#measure();
    }, SETTLED_MS);
  };

  dispose(): void {
    this.#endPause();
  }

  /**
   * Handles a scroll event.
   *
   * @param hasInput whether the user has just used the mouse or the keyboard to scroll
   */
  scrolled(hasInput: boolean): void {
    const { scrollTop } = this.box;
    this.#noteHeight();
    const distance = this.#distance();
    const wentUp = this.#lastTop - scrollTop;
    // Without input, the view moves when a row collapses. More text may have been added before the scroll event
    // arrives, so the distance alone doesn't tell. Other moves are intended, for example by a screen reader.
    const isDrift = !hasInput && (distance < NEAR_BOTTOM || this.#shrunk);
    this.#shrunk = false;
    this.#lastTop = scrollTop;
    this.#setScrolled(scrollTop > NEAR_TOP);
    if (isDrift) {
      if (wentUp > 0 && this.#pause === undefined && this.follows()) {
        this.box.scrollTop = this.box.scrollHeight;
      }
      return;
    }
    // A thread that becomes shorter also moves up, but stays at its end.
    const isAtEnd = distance <= AT_BOTTOM;
    const isLeaving = wentUp > 0 && !isAtEnd;
    // A user who scrolls back to the end wants to see what comes next.
    if (wentUp < 0 && isAtEnd) this.#earlierLoaded = false;
    // If the view didn't move up, text was added or the window became smaller, which doesn't count as leaving
    // the end.
    if (isLeaving || !this.#pinned) this.#measure();
    if (!isLeaving) return;
    // Streamed text would pull the user back before they are far enough from the end.
    this.pause();
    if (wentUp > 1) void this.#loadEarlier();
  }

  /** Handles the mouse wheel, which also loads earlier steps in a thread that is too short to scroll. */
  wheeled(deltaY: number): void {
    if (deltaY < 0 && this.box.scrollTop <= NEAR_TOP) void this.#loadEarlier();
  }

  #noteHeight(): void {
    const { scrollHeight, scrollTop } = this.box;
    if (scrollHeight < this.#lastHeight && scrollTop < this.#lastTop) this.#shrunk = true;
    this.#lastHeight = scrollHeight;
  }

  #endPause(): void {
    clearTimeout(this.#pause);
    this.#pause = undefined;
  }

  #distance(): number {
    return this.box.scrollHeight - this.box.scrollTop - this.box.clientHeight;
  }

  #measure(): void {
    this.#setPinned(this.#distance() < NEAR_BOTTOM);
  }

  async #loadEarlier(): Promise<void> {
    const { scrollTop } = this.box;
    if (this.#loading || (this.#holdTop !== null && scrollTop >= this.#holdTop - LEAVES_HOLD)) return;
    this.#holdTop = null;
    const earlier = this.findEarlier(scrollTop <= NEAR_TOP);
    if (!earlier) return;
    this.#loading = true;
    this.#earlierLoaded = true;
    this.#setPinned(false);
    try {
      await earlier.load();
    } finally {
      const shift = earlier.shift();
      // Relative to the current position, because the user may have scrolled while the steps were loading.
      this.box.scrollTop += shift;
      this.#lastTop = this.box.scrollTop;
      // If nothing was added above, the user can't scroll up far enough to load more.
      this.#holdTop = shift > LEAVES_HOLD ? this.#lastTop : null;
      this.#loading = false;
    }
  }

  #setPinned(pinned: boolean): void {
    if (pinned === this.#pinned) return;
    this.#pinned = pinned;
    this.events.onPinned(pinned);
  }

  #setScrolled(scrolled: boolean): void {
    if (scrolled === this.#scrolled) return;
    this.#scrolled = scrolled;
    this.events.onScrolled(scrolled);
  }
}
