export interface PrepareResult {
  readonly status: string;
  readonly app: string;
  readonly path: string;
  readonly message?: string;
  readonly source?: unknown;
  readonly warning?: string;
  readonly approximate?: boolean;
  readonly note?: string;
  readonly [field: string]: unknown;
}

export interface PrepareOptions {
  readonly force?: boolean;
  readonly [field: string]: unknown;
}

export interface PrepareProgress {
  readonly path: string;
  readonly message: string;
  readonly hint?: string;
}

export interface IndexedModel {
  readonly path: string;
  readonly name: string;
  readonly app: string;
  readonly state: string;
  readonly done: number;
  readonly total: number | null;
  readonly etaS: number | null;
  readonly error: string | null;
}

export interface ModelIndexStatus {
  readonly projectId: string;
  readonly folder: string;
  readonly models: readonly IndexedModel[];
  /** Some model must be indexed before the chat can go on. */
  readonly blocking: boolean;
  readonly plugins: readonly {
    readonly plugin: string;
    readonly files: readonly string[];
    readonly installable: boolean;
  }[];
}

export interface ModelIndexOffer {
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
