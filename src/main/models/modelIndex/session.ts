import type { IndexBatch } from './batch';
import type { IndexApp, IndexDomain } from './schema';

/** Which state of a model an answer shows. */
export interface IndexRevision {
  /** Equal ones mean an unchanged model. */
  readonly revision: string;
  /** Number of the last change that the program counted; null when it counts none. */
  readonly counter: number | null;
  /** Counters of different sessions don't compare. */
  readonly session: string | null;
  /** Another one means that the document was opened anew. */
  readonly serial: string | null;
}

/** The saved state of a document. */
export interface DocVersion {
  readonly guid: string | null;
  readonly saves: number | null;
  /** It has changes that are not saved; null when nobody can tell. */
  readonly modified: boolean | null;
}

export interface IndexSessionInfo extends IndexRevision {
  readonly adapter_version: number;
  /** What the session can tell about, in any order. */
  readonly domains: readonly string[];
  readonly counts: Readonly<Record<string, number>>;
  readonly document: { readonly serial: string; readonly title: string; readonly path: string };
  readonly doc_version: DocVersion;
}

export interface IndexProgress {
  readonly done: number;
  readonly total: number;
  /** Such as "Reading elements". */
  readonly stage?: string;
}

export interface IndexPage extends IndexRevision {
  readonly batch: IndexBatch;
  /** Null when the domain is finished. */
  readonly next_cursor: string | null;
  readonly progress: IndexProgress;
}

export interface IndexIdsResult extends IndexRevision {
  /** They write all rows of the ids that still exist, and delete the others. */
  readonly batches: readonly IndexBatch[];
}

export interface IndexChangeSet {
  readonly counter: number;
  readonly revision: string;
  readonly at: string;
  /** The program, the editor or the agent. */
  readonly source?: string | null;
  readonly added: readonly string[];
  readonly modified: readonly string[];
  readonly deleted: readonly string[];
  /** The document was opened anew before this set. */
  readonly reopened?: boolean;
}

export interface IndexChangeList extends IndexRevision {
  /** The sets hold every change since the one that was asked for. */
  readonly complete: boolean;
  readonly sets: readonly IndexChangeSet[];
}

export interface IndexFingerprint extends IndexRevision {
  /** The versions that `page` and `ids` give their entities; empty when not known. */
  readonly rows: readonly (readonly [id: string, version: string])[];
  readonly next_cursor: string | null;
  readonly progress: IndexProgress;
  readonly doc_version: DocVersion;
}

/** Reads one model, out of its program or its file. Not used again after `close`. */
export interface IndexSession {
  readonly app: IndexApp;
  readonly file: string;
  /** The session itself had the program open the model, unseen; `close` closes it again. */
  readonly background: boolean;
  info(): Promise<IndexSessionInfo>;
  /** The first page has no cursor. */
  page(domain: IndexDomain, cursor: string | null): Promise<IndexPage>;
  /** A run of the agent works in the document; a build waits for it. */
  busy(): Promise<boolean>;
  /**
   * Asked every few seconds, so it must be cheap. Fails once the session has lost its model: the program closed
   * it, or the file it was read from is another one by now. Whoever keeps the session then connects anew. `isNow` asks
   * for changes of this very moment, where the program has to be searched for them.
   */
  revision(isNow?: boolean): Promise<IndexRevision>;
  version(): Promise<IndexRevision & { readonly doc_version: DocVersion }>;
  changes(counter: number, session: string | null): Promise<IndexChangeList>;
  /** What is new or other than in the saved state with this guid, where the program can tell. */
  changedSince(guid: string): Promise<{
    readonly supported: boolean;
    readonly created?: readonly string[];
    readonly modified?: readonly string[];
  }>;
  ids(ids: readonly string[]): Promise<IndexIdsResult>;
  /** The versions of all elements, page by page. */
  fingerprint(cursor: string | null): Promise<IndexFingerprint>;
  close(): Promise<void>;
}

export interface IndexConnectOptions {
  /** The program may be started, or be made to open the model. */
  readonly allowLaunch: boolean;
  /** A running program may open the model unseen. */
  readonly allowBackground: boolean;
  /** Takes short texts for the user, such as "Starting Revit". */
  readonly report: (stage: string) => void;
  readonly signal?: AbortSignal;
}

export type IndexConnectResult =
  | { readonly ok: true; readonly session: IndexSession }
  | {
      readonly ok: false;
      /** A whole sentence for the user. */
      readonly error: string;
      /** The model only waits for its program or its file. */
      readonly waiting: boolean;
    };

/** Knows the models of one program, and connects to them. */
export interface IndexAdapter {
  readonly app: IndexApp;
  /** In lower case, without the dot. */
  readonly extensions: readonly string[];
  /** Leaves out backups and lock files. */
  accepts(path: string): boolean;
  connect(path: string, options: IndexConnectOptions): Promise<IndexConnectResult>;
}
