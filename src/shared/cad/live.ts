/** Who changed a document: Dolva's own editor, a run of the agent, or whoever works in the program itself. */
export type ChangeSource = 'editor' | 'agent' | 'archicad' | 'revit' | 'rhino';

/** What keeps a program for so long that everybody else notices. */
export interface LongTask {
  /** Goes on after "Revit is " and the like: "exporting the 3D model". */
  readonly what: string;
  /** An ISO time. */
  readonly since: string;
}

/**
 * Whether a document is followed in its own program. Told to whoever starts to watch it, and at each change;
 * `path` is always spelled as that page spelled it.
 */
export interface LiveState {
  readonly path: string;
  readonly state: 'offline' | 'live';
  readonly message: string;
  /** "session.counter.digest"; null unless live. */
  readonly revision: string | null;
  /**
   * Patches have brought every change up to this revision to all who watch. A view that doesn't cover it lacks
   * something that no patch will bring. Null while nothing can be compared.
   */
  readonly patchedTo: string | null;
  /** A run of the agent works in the document, so edits have to wait. */
  readonly agentBusy: boolean;
  readonly port: number | null;
  /** All that is asked of the program waits for it; null or missing while nothing takes long. */
  readonly waitsFor?: LongTask | null;
  /** What a plan or model lacks though the document is followed, for the user; null when it is as in its program. */
  readonly planProblem?: string | null;
}

/** One thing that happened to a document that a page watches. */
export interface LiveEvent {
  readonly path: string;
  /** An ISO time. */
  readonly t: string;
  readonly kind: string;
  readonly source: ChangeSource;
  readonly ids: readonly string[];
  /** There were more ids than told here. */
  readonly truncated?: boolean;
  readonly op?: string | null;
  readonly label?: string | null;
  readonly revision: string | null;
  readonly counter?: number | null;
}

/** A change of a 3D model while its document is followed, laid over the model and the patches before it. */
export interface ModelPatch {
  /** The file with the new shapes. */
  readonly path: string;
  /** The elements that it holds. */
  readonly ids: readonly string[];
  /** Elements that have lost their shape. */
  readonly empty: readonly string[];
  readonly removed: readonly string[];
  readonly revision: string | null;
  /** From 1 after each export of the whole model. */
  readonly seq: number;
}

/** A line of the journal that is kept of every followed document; the agent's scripts write to it, too. */
export interface JournalLine {
  /** An ISO time. */
  readonly t: string;
  readonly document_path?: string;
  /** "desktop" for Dolva's own lines. */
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
