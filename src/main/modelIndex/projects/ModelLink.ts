import { reasonOf } from '../../../node/reasonOf';
import { APP_LABELS } from '../schema';
import type { IndexAdapter, IndexConnectResult, IndexSession } from '../session';

export interface LiveSession {
  readonly session: IndexSession;
  readonly revision: string;
}

/** Thrown when the program that may have the model open can't be read now. */
export class ProgramBusy extends Error {}

/** Connects to a model through its program or its file. A session is reused as long as it responds. */
export class ModelLink {
  readonly label: string;
  readonly #adapter: IndexAdapter;
  readonly #path: string;
  readonly #log: (text: string) => void;
  #hasLost = false;
  #session: IndexSession | null = null;
  /** Session for which the program opened the model in the background. */
  #background: IndexSession | null = null;

  constructor(adapter: IndexAdapter, path: string, log: (text: string) => void) {
    this.label = APP_LABELS[adapter.app] ?? adapter.app;
    this.#adapter = adapter;
    this.#path = path;
    this.#log = log;
  }

  /** Whether a session has lost its model since the last call. */
  takeLoss(): boolean {
    const hasLost = this.#hasLost;
    this.#hasLost = false;
    return hasLost;
  }

  get hasBackground(): boolean {
    return this.#background !== null;
  }

  /** Connects to the model, and lets the program open it if necessary. `close` must be called afterwards. */
  async open(
    allowLaunch: boolean,
    signal: AbortSignal,
    report: (stage: string) => void,
  ): Promise<IndexConnectResult> {
    const kept = await this.#kept();
    if (kept) return { ok: true, session: kept.session };
    const connected = await this.#adapter.connect(this.#path, {
      allowLaunch,
      allowBackground: true,
      signal,
      report: (stage) => {
        if (!signal.aborted) report(stage);
      },
    });
    if (!connected.ok) return connected;
    this.#session = connected.session;
    if (connected.session.background) {
      this.#background = connected.session;
      this.#log(`opened in the background in ${this.label} for indexing`);
    }
    return connected;
  }

  /**
   * Connects to the model without starting a program. Returns null if it isn't open. Throws `ProgramBusy` if
   * that is unknown.
   */
  async live(signal: AbortSignal, isNow = false): Promise<LiveSession | null> {
    const kept = await this.#kept(isNow);
    if (kept) return kept;
    const connected = await this.#adapter.connect(this.#path, {
      allowLaunch: false,
      allowBackground: false,
      signal,
      report: () => {},
    });
    if (!connected.ok) {
      if (connected.isBusy) throw new ProgramBusy(connected.error);
      return null;
    }
    const { session } = connected;
    const { revision } = await session.revision(isNow);
    this.#session = session;
    return { session, revision };
  }

  /** Drops the session, so that the next use connects again. */
  forget(): void {
    this.#session = null;
  }

  /** Makes the program close a model that it opened only for the index. */
  async close(): Promise<void> {
    this.forget();
    const session = this.#background;
    if (!session) return;
    this.#background = null;
    try {
      await session.close();
      this.#log(`closed the background copy in ${this.label}`);
    } catch (error) {
      this.#log(`closing the background copy failed: ${reasonOf(error)}`);
    }
  }

  /**
   * Returns the current session, or null if it no longer responds. Then its program or file is no longer
   * available.
   */
  async #kept(isNow = false): Promise<LiveSession | null> {
    const session = this.#session;
    if (!session) return null;
    try {
      const { revision } = await session.revision(isNow);
      return { session, revision };
    } catch {
      if (this.#session === session) {
        this.forget();
        this.#hasLost = true;
      }
      return null;
    }
  }
}
