import type { ChangeLog, ChangeSet } from './ChangeLog';

export type CheckReason = 'write' | 'agent' | 'read' | 'event' | 'idle' | 'save' | 'reconnect';

const IDLE_MS = 10_000;
/**
 * Minimum ratio between the pause after a check and its duration. Archicad is blocked during a check, so
 * periodic checks may take at most a hundredth of its time.
 */
const REST_PER_CHECK = 100;
const EVENT_MS = 5000;
const AGENT_MS = 10_000;
const FRESH_MS = 2000;
const RETRY_MS = 3000;

const STRENGTH: Partial<Record<CheckReason, number>> = { write: 3, agent: 2, read: 1 };
const strengthOf = (reason: CheckReason): number => STRENGTH[reason] ?? 0;

interface Waiting {
  reason: CheckReason;
  readonly done: Promise<unknown>;
}

/**
 * Decides when Archicad is checked for changes. One check runs at a time and at most one waits, because a
 * single check finds the changes for all callers.
 */
export class Checks {
  #running: Promise<ChangeSet | null> | null = null;
  #next: Waiting | null = null;
  #startedAt = 0;
  #doneSince = 0;
  #isStopped = false;
  #idle: NodeJS.Timeout | undefined;
  #event: NodeJS.Timeout | undefined;
  #agent: NodeJS.Timeout | undefined;
  #again: NodeJS.Timeout | undefined;

  constructor(
    /** Returns null while there is no earlier state to compare with. */
    private readonly log: () => ChangeLog | null,
    /** Throws if Archicad can't be asked. */
    private readonly compare: (reason: CheckReason) => Promise<ChangeSet | null>,
  ) {
    this.#rest(0);
  }

  /** Checks for changes and returns those that were found after the call, or null if there are none. */
  async check(reason: CheckReason): Promise<ChangeSet | null> {
    const log = this.log();
    if (!log) return null;
    if (!this.#running) {
      const startedAt = Date.now();
      this.#startedAt = startedAt;
      this.#running = this.compare(reason)
        .then((found) => {
          this.#doneSince = startedAt;
          return found;
        })
        .catch(() => this.#retry())
        .finally(() => {
          this.#running = null;
          this.#rest(Date.now() - startedAt);
        });
      return this.#running;
    }
    const { counter } = log;
    if (this.#next) {
      if (strengthOf(reason) > strengthOf(this.#next.reason)) this.#next.reason = reason;
    } else {
      const next: Waiting = { reason, done: this.#running.then(() => this.#checkNext()) };
      this.#next = next;
    }
    await this.#next.done;
    return this.log() === log ? log.checkedSince(counter) : null;
  }

  /** Start time in ms of the last successful check. */
  get doneSince(): number {
    return this.#doneSince;
  }

  /** Whether the last check is recent enough for a caller who reads the current state. */
  get isFresh(): boolean {
    return Date.now() - this.#startedAt < FRESH_MS;
  }

  /** Schedules a check after an event that may involve changes, but often doesn't. */
  noteEvent(): void {
    if (this.#event) return;
    const wait = this.#startedAt + EVENT_MS - Date.now();
    if (wait <= 0) {
      void this.check('event');
      return;
    }
    this.#event = setTimeout(() => {
      this.#event = undefined;
      void this.check('event');
    }, wait).unref();
  }

  /**
   * Checks regularly while an agent is working, because Archicad doesn't report most changes made by its
   * scripts.
   */
  setAgentBusy(isBusy: boolean): void {
    clearInterval(this.#agent);
    void this.check('agent');
    if (isBusy) this.#agent = setInterval(() => void this.check('agent'), AGENT_MS).unref();
  }

  stop(): void {
    this.#isStopped = true;
    clearTimeout(this.#idle);
    clearTimeout(this.#event);
    clearInterval(this.#agent);
    clearTimeout(this.#again);
  }

  /**
   * Schedules the next periodic check, because Archicad doesn't report all changes, and reports may get lost.
   */
  #rest(checkMs: number): void {
    clearTimeout(this.#idle);
    if (this.#isStopped) return;
    const checkIfPossible = () => (this.log() ? void this.check('idle') : this.#rest(0));
    this.#idle = setTimeout(checkIfPossible, Math.max(IDLE_MS, checkMs * REST_PER_CHECK)).unref();
  }

  /**
   * Schedules another check after a failure. Otherwise an edit would stay unnoticed until the next event. The
   * reason is "event", because the next check may also find changes made by the user.
   */
  #retry(): null {
    clearTimeout(this.#again);
    this.#again = setTimeout(() => void this.check('event'), RETRY_MS).unref();
    return null;
  }

  async #checkNext(): Promise<void> {
    const next = this.#next;
    this.#next = null;
    if (next) await this.check(next.reason);
  }
}
