import type { ModelPatch } from '../cad/live';

export interface PrepareResult {
  readonly status: string;
  readonly app: string;
  readonly path: string;
  readonly message?: string;
  readonly source?: unknown;
  readonly warning?: string;
  readonly approximate?: boolean;
  readonly note?: string;
  /** Time at which a cached plan was last updated, in ISO format. */
  readonly readAt?: string;
  /** Revision of the document that a 3D model shows; missing if it isn't known. */
  readonly revision?: string | null;
  /** Whether the plan lacks levels, and no read in progress will add them. */
  readonly isPartial?: boolean;
  /** Changes since the export, oldest first. */
  readonly patches?: readonly ModelPatch[];
  readonly [field: string]: unknown;
}

export interface PrepareOptions {
  readonly force?: boolean;
  /** Revision that the plan must cover. A cached plan that covers it may be returned. */
  readonly needs?: string;
  /**
   * Whether the agent requests the model to check its own work. It then gets the program's current state,
   * even while a run is working in the document.
   */
  readonly ofAgent?: boolean;
  readonly [field: string]: unknown;
}

export interface PrepareProgress {
  readonly path: string;
  readonly message: string;
  readonly hint?: string;
}

export type ModelIndexState =
  | 'queued'
  | 'skipped'
  /** The program lacks the plug-in that reads models. */
  | 'plugin'
  /** The program can't read the model at the moment. Indexing is retried automatically. */
  | 'waiting'
  | 'building'
  | 'syncing'
  | 'ready'
  /** The index is ready, but the model may have changed since. */
  | 'stale'
  /** Indexing failed, and is retried automatically. */
  | 'failed';

export interface ModelIndexEntryStatus {
  readonly path: string;
  readonly name: string;
  readonly app: string;
  readonly state: ModelIndexState;
  /** Whether the user continues without an index of this model. */
  readonly skipped?: boolean;
  /** Whether the index can be queried already. */
  readonly usable: boolean;
  /** Current step of the indexing, worded for the user. */
  readonly stage: string | null;
  readonly domain: string | null;
  readonly done: number;
  readonly total: number | null;
  readonly etaS: number | null;
  readonly error: string | null;
  /** Revision of the model that the index shows. */
  readonly revision: string | null;
  /** Path of the index file. */
  readonly file: string;
  readonly indexedAt: string | null;
}

/** Models that can't be indexed until a plug-in is installed. */
export interface PluginHold {
  readonly plugin: string;
  readonly files: readonly string[];
  readonly installable: boolean;
}

export interface ModelIndexStatus {
  readonly projectId: string;
  readonly folder: string;
  readonly models: readonly ModelIndexEntryStatus[];
  /** Whether a model has to be indexed before the chat can continue. */
  readonly blocking: boolean;
  readonly plugins: readonly PluginHold[];
}

export interface ProjectIndexOffer {
  readonly indexing: boolean;
  readonly declined: boolean;
  readonly models: number;
}

/** Image of a model view, to be saved among the files of a chat. */
export interface CaptureRequest {
  readonly chatId: string;
  readonly name: string;
  readonly bytes: Uint8Array;
}

export interface RenderToSave {
  /** Folder of the project; `~/Dolva` if missing. */
  readonly folder?: string;
  readonly name: string;
  readonly bytes: Uint8Array;
}

export interface SavedPicture {
  readonly path: string;
  readonly size: number;
}
