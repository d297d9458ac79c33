import type { Notice } from '../../shared/lifecycle';

const CHECK_MS = 1000;
/**
 * Number of checks without a sign of life after which the page counts as frozen. Together they take less time
 * than a busy page has to save its data when its window is closed, so that a freeze is noticed before.
 */
const MAX_SILENT_CHECKS = 3;

interface WatchedPage {
  readonly onFailed: Notice;
  readonly onRecovered: Notice;
}

/**
 * Detects that a page has frozen, by asking it for a response. Checks are counted instead of time, because
 * after the computer has slept, the page needs a moment to respond.
 */
export class Heartbeat {
  #timer: NodeJS.Timeout | undefined;
  #silentChecks = 0;

  constructor(
    private readonly page: WatchedPage,
    private readonly ping: () => void,
  ) {}

  /** Called when the page connects, and for every message from it. Starts the checks. */
  noteSignOfLife(): void {
    const wasFrozen = this.#silentChecks >= MAX_SILENT_CHECKS;
    this.#silentChecks = 0;
    this.#timer ??= setInterval(() => this.#check(), CHECK_MS).unref();
    if (wasFrozen) this.page.onRecovered.emit();
  }

  /** Stops the checks until the next sign of life. */
  pause(): void {
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  /** Called when a new document replaces the one that may have frozen, which therefore never recovers. */
  reset(): void {
    this.#silentChecks = 0;
  }

  #check(): void {
    // A frozen page responds to the first ping when it continues.
    if (this.#silentChecks === 0) this.ping();
    this.#silentChecks += 1;
    if (this.#silentChecks === MAX_SILENT_CHECKS) this.page.onFailed.emit();
  }
}
