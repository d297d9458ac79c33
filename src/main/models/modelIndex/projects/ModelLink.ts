import { APP_LABELS } from '../schema';
import type { IndexAdapter, IndexConnectResult, IndexSession } from '../session';

export interface LiveSession {
  readonly session: IndexSession;
  readonly revision: string;
}

/** The way to a model, through its program or its file. A session is used again as long as it answers. */
export class ModelLink {
  readonly label: string;
  readonly #adapter: IndexAdapter;
  readonly #path: string;
  readonly #log: (text: string) => void;
  #hasLost = false;
  #session: IndexSession | null = null;
  /** The one that has the program keep the model open, unseen. */
  #background: IndexSession | null = null;

  constructor(adapter: IndexAdapter, path: string, log: (text: string) => void) {
    this.label = APP_LABELS[adapter.app] ?? adapter.app;
    this.#adapter = adapter;
    this.#path = path;
    this.#log = log;
  }

  /** Whether a kept session has lost its model since this was asked last. */
  takeLoss(): boolean {
    const hasLost = this.#hasLost;
    this.#hasLost = false;
    return hasLost;
  }

  get hasBackground(): boolean {
    return this.#background !== null;
  }

  /** Has the program open the model where need be; call `close` afterwards. */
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

  /** Never starts a program. Null when the model can't be read as things are. */
  async live(signal: AbortSignal, isNow = false): Promise<LiveSession | null> {
    const kept = await this.#kept(isNow);
    if (kept) return kept;
    const connected = await this.#adapter.connect(this.#path, {
      allowLaunch: false,
      allowBackground: false,
      signal,
      report: () => {},
    });
    if (!connected.ok) return null;
    const { session } = connected;
    const { revision } = await session.revision(isNow);
    this.#session = session;
    return { session, revision };
  }

  /** The next use connects anew. */
  forget(): void {
    this.#session = null;
  }

  /** Lets the program close what it opened only for the index. */
  async close(): Promise<void> {
    this.forget();
    const session = this.#background;
    if (!session) return;
    this.#background = null;
    try {
      await session.close();
      this.#log(`closed the background copy in ${this.label}`);
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      this.#log(`closing the background copy failed: ${message}`);
    }
  }

  /** A session that no longer answers has lost its program or its file. */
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
