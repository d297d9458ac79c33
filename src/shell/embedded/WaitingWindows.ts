import type { OpenedTarget } from '../chromium/ChromiumProcess';
import type { EmbeddedView } from './EmbeddedView';

interface Waiting {
  readonly opener: EmbeddedView;
  readonly target: OpenedTarget;
  readonly timer: NodeJS.Timeout;
}

/** Time in ms that a new window waits for its tab. Until then, the page that opened it may not respond. */
const PATIENCE_MS = 3000;

/** Holds the windows that web pages have opened until the tabs that show them are ready. */
export class WaitingWindows {
  /** Windows, keyed by the address of their tab. */
  readonly #waiting = new Map<string, Waiting>();
  #lastNumber = 0;

  constructor(private readonly reject: (target: OpenedTarget) => void) {}

  /**
   * Holds a window, and returns the address with which its tab requests it. This is the address of the page if
   * it is a normal one that no other tab has. Otherwise, the existing tab would come to the front.
   */
  add(opener: EmbeddedView, target: OpenedTarget, address: string, isTaken: boolean): string {
    const isUsable = /^(?:https?|file):/i.test(address) && !isTaken && !this.#waiting.has(address);
    if (!isUsable) this.#lastNumber += 1;
    const tabAddress = isUsable ? address : `about:blank#${this.#lastNumber}`;
    const timer = setTimeout(() => this.refuse(tabAddress), PATIENCE_MS);
    this.#waiting.set(tabAddress, { opener, target, timer });
    return tabAddress;
  }

  /** Returns the window that waits for a tab of this page of the app, or null if there is none. */
  take(host: EmbeddedView['host'], tabAddress: string): Waiting | null {
    const waiting = this.#waiting.get(tabAddress);
    if (waiting?.opener.host !== host) return null;
    clearTimeout(waiting.timer);
    this.#waiting.delete(tabAddress);
    return waiting;
  }

  refuse(tabAddress: string): void {
    const waiting = this.#waiting.get(tabAddress);
    if (!waiting) return;
    clearTimeout(waiting.timer);
    this.#waiting.delete(tabAddress);
    this.reject(waiting.target);
  }
}
