import type { ChangeSet, CheckReason } from '../parts';
import type { ChangeLog } from './ChangeLog';

const IDLE_MS = 10_000;
/** Archicad stands still during a check: those that nothing has called for take a hundredth of its time at most. */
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
 * When to look for changes. One check runs and at most one waits, since that one finds everything that any
 * number of askers can mean.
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
    /** Null while there is nothing to compare with. */
    private readonly log: () => ChangeLog | null,
    /** Throws when Archicad can't say. */
    private readonly compare: (reason: CheckReason) => Promise<ChangeSet | null>,
  ) {
    this.#rest(0);
  }

  /** What was found after the call; null when that is nothing. */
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

  /** When the last check began that did not fail. */
  get doneSince(): number {
    return this.#doneSince;
  }

  /** For a reader who wants to know what is there now. */
  get isFresh(): boolean {
    return Date.now() - this.#startedAt < FRESH_MS;
  }

  /** After an event that may come with changes, but often does not. */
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

  /** An agent's scripts change much of which Archicad reports nothing. */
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

  /** Not all that changes is reported, and a report may get lost. */
  #rest(checkMs: number): void {
    clearTimeout(this.#idle);
    if (this.#isStopped) return;
    const look = () => (this.log() ? void this.check('idle') : this.#rest(0));
    this.#idle = setTimeout(look, Math.max(IDLE_MS, checkMs * REST_PER_CHECK)).unref();
  }

  /** Else an edit would stay unknown until something else happens. What is found then may be the user's, too. */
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
