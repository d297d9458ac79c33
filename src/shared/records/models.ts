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
  /** When a plan that was read earlier was last brought up to date, as an ISO time. */
  readonly readAt?: string;
  /** Of a 3D model: the state of the document in its program that it shows. Missing when that isn't known. */
  readonly revision?: string | null;
  /** The plan lacks levels that nobody is reading. */
  readonly isPartial?: boolean;
  /** What has changed since the export, in its order. */
  readonly patches?: readonly ModelPatch[];
  readonly [field: string]: unknown;
}

export interface PrepareOptions {
  readonly force?: boolean;
  /** The revision that a plan has to cover; one that was read earlier may do. */
  readonly needs?: string;
  /** The agent checks its own work: it gets the model as its program has it now, also while a run works in it. */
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
  /** Its program lacks the plug-in that reads models. */
  | 'plugin'
  /** Its program can't read it just now; tried again by itself. */
  | 'waiting'
  | 'building'
  | 'syncing'
  | 'ready'
  /** Ready, but the model may have changed since. */
  | 'stale'
  /** Tried again by itself. */
  | 'failed';

export interface ModelIndexEntryStatus {
  readonly path: string;
  readonly name: string;
  readonly app: string;
  readonly state: ModelIndexState;
  /** The index can be asked already. */
  readonly usable: boolean;
  /** What is being done, for the user. */
  readonly stage: string | null;
  readonly domain: string | null;
  readonly done: number;
  readonly total: number | null;
  readonly etaS: number | null;
  readonly error: string | null;
  /** The state of the model that the index shows. */
  readonly revision: string | null;
  /** The index itself. */
  readonly file: string;
  readonly indexedAt: string | null;
}

/** Models that wait for a plug-in. */
export interface PluginHold {
  readonly plugin: string;
  readonly files: readonly string[];
  readonly installable: boolean;
}

export interface ModelIndexStatus {
  readonly projectId: string;
  readonly folder: string;
  readonly models: readonly ModelIndexEntryStatus[];
  /** Some model must be indexed before the chat can go on. */
  readonly blocking: boolean;
  readonly plugins: readonly PluginHold[];
}

export interface ProjectIndexOffer {
  readonly indexing: boolean;
  readonly declined: boolean;
  readonly models: number;
}

/** A picture of a model view, for the files of a chat. */
export interface CaptureRequest {
  readonly chatId: string;
  readonly name: string;
  readonly bytes: Uint8Array;
}

export interface RenderToSave {
  /** The project's folder; `~/Dolva` without one. */
  readonly folder?: string;
  readonly name: string;
  readonly bytes: Uint8Array;
}

export interface SavedPicture {
  readonly path: string;
  readonly size: number;
}
