/** Origin of a change: Dolva's own editor, a run of the agent, or the CAD program itself. */
export type ChangeSource = 'editor' | 'agent' | 'archicad' | 'revit' | 'rhino';

/** A task that keeps a program busy for so long that users notice. */
export interface LongTask {
  /** Continuation of a sentence such as "Revit is …", for example "exporting the 3D model". */
  readonly what: string;
  /** Start of the task, in ISO format. */
  readonly since: string;
}

/**
 * Whether Dolva follows a document in the program that has it open. Sent to each page that starts to watch
 * the document, and after every change. `path` is spelled as the page spelled it.
 */
export interface LiveState {
  readonly path: string;
  readonly state: 'offline' | 'live';
  readonly message: string;
  /** Revision in the form "session.counter.digest"; null unless live. */
  readonly revision: string | null;
  /**
   * Latest revision whose changes have all been sent as patches to every watching page. A view that doesn't
   * cover this revision is stale: it lacks changes that no later patch will bring. Null while revisions can't be
   * compared.
   */
  readonly patchedTo: string | null;
  /** Whether a run of the agent is working in the document. Edits then have to wait. */
  readonly agentBusy: boolean;
  readonly port: number | null;
  /** Task that delays all requests to the program; null or missing if there is none. */
  readonly waitsFor?: LongTask | null;
  /** Explains to the user why the plan or model is stale although the document is followed; null if it isn't. */
  readonly planProblem?: string | null;
}

/** Something that happened to a document that a page watches. */
export interface LiveEvent {
  readonly path: string;
  /** Time of the event, in ISO format. */
  readonly t: string;
  readonly kind: string;
  readonly source: ChangeSource;
  readonly ids: readonly string[];
  /** Whether there were more ids than the list contains. */
  readonly truncated?: boolean;
  readonly op?: string | null;
  readonly label?: string | null;
  readonly revision: string | null;
  readonly counter?: number | null;
}

/**
 * A change to the 3D model of a followed document. It is applied on top of the exported model and the earlier
 * patches.
 */
export interface ModelPatch {
  /** File with the new geometry. */
  readonly path: string;
  /** Elements in the file. */
  readonly ids: readonly string[];
  /** Elements that no longer have any geometry. */
  readonly empty: readonly string[];
  readonly removed: readonly string[];
  readonly revision: string | null;
  /** Sequence number, starting at 1 after each export of the whole model. */
  readonly seq: number;
}

/** An entry in the journal of a followed document. The agent's scripts write to the journal as well. */
export interface JournalLine {
  /** Time of the entry, in ISO format. */
  readonly t: string;
  readonly document_path?: string;
  /** Author of the entry; "desktop" for Dolva itself. */
  readonly writer?: string;
  readonly source?: string;
  readonly kind?: string;
  readonly op?: string | null;
  readonly label?: string | null;
  readonly result?: string;
  readonly [field: string]: unknown;
}

/** A document that is open in a running program. */
export interface OpenDocument {
  readonly port: number;
  readonly path: string | null;
  readonly name: string | null;
  readonly busy: boolean;
}
