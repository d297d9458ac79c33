/** Pixels. */
const NEAR_TOP = 4;
const NEAR_BOTTOM = 80;
const AT_BOTTOM = 2;
const LEAVES_HOLD = 24;

export type ScrollBox = Pick<Element, 'scrollTop' | 'scrollHeight' | 'clientHeight' | 'scrollTo'>;

/** A place in the thread above which a run has more steps. */
export interface EarlierSteps {
  load(): Promise<void>;
  /** By how much the text below this place has moved down since it was found. */
  shift(): number;
}

export interface ThreadScrollEvents {
  readonly onPinned: (pinned: boolean) => void;
  /** The thread's first line is out of view. */
  readonly onScrolled: (scrolled: boolean) => void;
}

/**
 * Where a thread stands: it follows its end until the person scrolls away, and loads earlier steps when they
 * scroll up to them, without moving what they read.
 */
export class ThreadScroll {
  #pinned = true;
  #scrolled = false;
  #lastTop = 0;
  #lastHeight = 0;
  /** The text has got shorter since the view moved last, and took it up with it. */
  #shrunk = false;
  #loading = false;
  /** Where the view stood when earlier steps came in; they load again only from well above it. */
  #holdTop: number | null = null;
  #earlierLoaded = false;

  constructor(
    readonly box: ScrollBox,
    readonly findEarlier: (atTop: boolean) => EarlierSteps | null,
    readonly events: ThreadScrollEvents,
  ) {}

  readonly follows = (): boolean => this.#pinned && !this.#earlierLoaded;

  /** The text or the window has changed its size: answers whether to go along with the end. */
  readonly resized = (): boolean => {
    const { scrollHeight } = this.box;
    if (scrollHeight < this.#lastHeight) this.#shrunk = true;
    this.#lastHeight = scrollHeight;
    // With the end in view there is nothing to scroll, and so nothing else would tell.
    if (this.#distance() <= AT_BOTTOM) this.#setPinned(true);
    return this.follows();
  };

  /** Goes to the end and stays there. */
  pin(behavior: ScrollBehavior = 'instant'): void {
    this.#earlierLoaded = false;
    this.#holdTop = null;
    this.box.scrollTo({ top: this.box.scrollHeight, behavior });
    this.#setPinned(true);
  }

  /** Decides anew whether the view is at the end, after something in it was opened or closed. */
  readonly measure = (): void => this.#setPinned(this.#distance() < NEAR_BOTTOM);

  #distance(): number {
    return this.box.scrollHeight - this.box.scrollTop - this.box.clientHeight;
  }

  /** Answers whether it was the person, on the way up. */
  readonly scrolled = (): boolean => {
    const { scrollTop } = this.box;
    const atEnd = this.#distance() <= AT_BOTTOM;
    // A thread that got shorter moves up, too, but stays at its end.
    const wentUp = atEnd ? 0 : this.#lastTop - scrollTop;
    // Back at the end by hand, the person wants to see what comes next.
    if (scrollTop > this.#lastTop && atEnd) this.#earlierLoaded = false;
    this.#lastTop = scrollTop;
    this.#setScrolled(scrollTop > NEAR_TOP);
    // Nobody leaves the end by standing still: then text has come in, or the window has become smaller.
    if (wentUp > 0 || !this.#pinned) this.measure();
    if (wentUp > 1) void this.#loadEarlier();
    return wentUp > 0;
  };

  /**
   * The browser moved the view a little, as when something in it shrinks: answers whether to go back to the end.
   * Null for a way that somebody must have wanted, such as a screen reader.
   */
  readonly drifted = (): boolean | null => {
    // More text may have come in before the move is told.
    const wasTaken = this.#shrunk;
    this.#shrunk = false;
    if (this.#distance() >= NEAR_BOTTOM && !wasTaken) return null;
    const { scrollTop } = this.box;
    const wentUp = scrollTop < this.#lastTop;
    this.#lastTop = scrollTop;
    this.#setScrolled(scrollTop > NEAR_TOP);
    return wentUp && this.follows();
  };

  /** A thread too short to scroll up can still be asked for more. */
  readonly wheeled = (deltaY: number): void => {
    if (deltaY < 0 && this.box.scrollTop <= NEAR_TOP) void this.#loadEarlier();
  };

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
      // From where the person is now, not from where they were: they may have scrolled on meanwhile.
      this.box.scrollTop += shift;
      this.#lastTop = this.box.scrollTop;
      // Nothing new above means that there is no way up to leave the hold by.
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
