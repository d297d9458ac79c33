import type { IndexBatch } from './batch';
import type { IndexApp, IndexDomain } from './schema';

/** The state of a model that a response describes. */
export interface IndexRevision {
  /** Equal revisions mean that the model hasn't changed. */
  readonly revision: string;
  /** Number of the latest change, or null if the program doesn't count changes. */
  readonly counter: number | null;
  /** Counters can only be compared within a session. */
  readonly session: string | null;
  /** A different serial means that the document was opened again. */
  readonly serial: string | null;
}

/** The saved state of a document. */
export interface DocVersion {
  readonly guid: string | null;
  readonly saves: number | null;
  /** Whether there are unsaved changes. Null if that is unknown. */
  readonly modified: boolean | null;
}

export interface IndexSessionInfo extends IndexRevision {
  readonly adapter_version: number;
  /** Domains that the session can read, in any order. */
  readonly domains: readonly string[];
  readonly counts: Readonly<Record<string, number>>;
  readonly document: { readonly serial: string; readonly title: string; readonly path: string };
  readonly doc_version: DocVersion;
}

export interface IndexProgress {
  readonly done: number;
  readonly total: number;
  /** Message such as "Reading elements". */
  readonly stage?: string;
}

export interface IndexPage extends IndexRevision {
  readonly batch: IndexBatch;
  /** Null after the last page of a domain. */
  readonly next_cursor: string | null;
  readonly progress: IndexProgress;
}

export interface IndexIdsResult extends IndexRevision {
  /** Batches that replace all rows of the ids that still exist, and delete the others. */
  readonly batches: readonly IndexBatch[];
}

export interface IndexChangeSet {
  readonly counter: number;
  readonly revision: string;
  readonly at: string;
  /** Source of the change: the program, the editor or the agent. */
  readonly source?: string | null;
  readonly added: readonly string[];
  /** Ids of elements, and of catalogue entries whose users have to be read again, such as edited blocks. */
  readonly modified: readonly string[];
  readonly deleted: readonly string[];
  /** Whether the document was reopened before this set. */
  readonly reopened?: boolean;
}

export interface IndexChangeList extends IndexRevision {
  /** Whether the sets have every change since the requested one. */
  readonly complete: boolean;
  readonly sets: readonly IndexChangeSet[];
}

export interface IndexFingerprint extends IndexRevision {
  /** Versions of the entities, as in `page` and `ids`. An empty version means that it is unknown. */
  readonly rows: readonly (readonly [id: string, version: string])[];
  readonly next_cursor: string | null;
  readonly progress: IndexProgress;
  readonly doc_version: DocVersion;
}

/**
 * Elements that can change together with elements beside them, without being reported as changed: a wall is
 * longer when a joined wall moves, and a door then leads to another room.
 */
export interface IndexNeighbours {
  /** Categories of elements that can change others. */
  readonly causes: ReadonlySet<string>;
  /** Categories of elements that can be changed. */
  readonly affected: ReadonlySet<string>;
}

/** Reads one model from its program or its file. A session can't be used after `close`. */
export interface IndexSession {
  readonly app: IndexApp;
  readonly file: string;
  /**
   * Whether the program opened the model in the background for this session. `close` then closes the model
   * again.
   */
  readonly background: boolean;
  info(): Promise<IndexSessionInfo>;
  /** `cursor` is null for the first page. */
  page(domain: IndexDomain, cursor: string | null): Promise<IndexPage>;
  /** Whether the agent is working in the document. A build waits until it has finished. */
  busy(): Promise<boolean>;
  /**
   * Returns the current revision. Called every few seconds, so it must be fast. Rejects when the program has
   * closed the model or its file has been replaced; the caller then has to connect again. With `isNow`,
   * programs that must be searched for changes are searched at once.
   */
  revision(isNow?: boolean): Promise<IndexRevision>;
  version(): Promise<IndexRevision & { readonly doc_version: DocVersion }>;
  /** Returns the changes since a state, of which the index has the counter, the session and the revision. */
  changes(counter: number, session: string | null, revision: string): Promise<IndexChangeList>;
  /**
   * Returns what has been created or modified since the saved state with this guid, if the program supports
   * that.
   */
  changedSince(guid: string): Promise<{
    readonly supported: boolean;
    readonly created?: readonly string[];
    readonly modified?: readonly string[];
  }>;
  ids(ids: readonly string[]): Promise<IndexIdsResult>;
  readonly neighbours?: IndexNeighbours;
  /** Returns the versions of all elements, page by page. */
  fingerprint(cursor: string | null): Promise<IndexFingerprint>;
  close(): Promise<void>;
}

export interface IndexConnectOptions {
  /** Whether the program may be started or made to open the model. */
  readonly allowLaunch: boolean;
  /** Whether a running program may open the model in the background. */
  readonly allowBackground: boolean;
  /** Called with short messages for the user, such as "Starting Revit". */
  readonly report: (stage: string) => void;
  readonly signal?: AbortSignal;
}

export type IndexConnectResult =
  | { readonly ok: true; readonly session: IndexSession }
  | {
      readonly ok: false;
      /** Message for the user, as a complete sentence. */
      readonly error: string;
      /** Whether connecting may succeed later, when the program or the file is available. */
      readonly waiting: boolean;
      /**
       * Whether the program was started or asked to open the model, and failed. It is tried again after longer
       * and longer pauses.
       */
      readonly hasFailed?: boolean;
      /** Whether the program may have the model open, but can't be read now. */
      readonly isBusy?: boolean;
    };

/** Recognizes the models of one program and connects to them. */
export interface IndexAdapter {
  readonly app: IndexApp;
  /** File extensions in lower case, without the dot. */
  readonly extensions: readonly string[];
  /** Whether a file is a model, and not a backup or lock file. */
  accepts(path: string): boolean;
  /**
   * Whether an error of a session only means that the user has to finish something in the program. That happens
   * often during a long read, so it doesn't count as a failure.
   */
  isOccupied(error: unknown): boolean;
  /** Returns the reason of a session's error for users. Without this function, it is the error's message. */
  reasonOf?(error: unknown): string;
  connect(path: string, options: IndexConnectOptions): Promise<IndexConnectResult>;
}
