import type { JournalLine, LiveState, ModelPatch } from '../live';
import type { PatchReach } from '../revision';
import type { RhinoCatalog, RhinoObject } from './document';

/** State of the command that runs in Rhino's own window. */
export interface RhinoCommandState {
  readonly active: boolean;
  readonly depth: number;
  readonly name: string | null;
  /** Text with which the command asks for input. */
  readonly prompt: string;
  /** Whether the command shows a dialog, which only the user can close. */
  readonly dialog: boolean;
}

export interface RhinoLiveState extends LiveState {
  /** Serial number of the document in its Rhino instance; null unless live. */
  readonly serial: number | null;
  /** Changes whenever Rhino opens the document. */
  readonly session: string | null;
  /** Increases with every change during the session. */
  readonly counter: number;
  /** Whether the document has unsaved changes. */
  readonly modified: boolean;
  /** Revision that was last saved or opened; null if it isn't known. */
  readonly savedTo: string | null;
  readonly command: RhinoCommandState | null;
  /**
   * Whether Rhino is too busy to be followed. The document may still be open there, so pages keep what they
   * have read from Rhino instead of reading the saved file.
   */
  readonly busy: boolean;
  /** Whether Rhino has to be restarted before Dolva can connect to its plug-in. */
  readonly outdated: boolean;
}

/** Updates the document on a page. */
export interface RhinoPatch {
  readonly path: string;
  /** New and changed objects. */
  readonly objects: readonly RhinoObject[];
  readonly removed: readonly string[];
  readonly reach: PatchReach;
  /** Present if layers, materials or other parts of the catalog have changed. */
  readonly catalog?: RhinoCatalog;
  /** Whether the 3D model has to be updated as well. */
  readonly has3d: boolean;
}

export interface RhinoSelectionEvent {
  readonly path: string;
  readonly seq: number;
  readonly ids: readonly string[];
  readonly truncated: boolean;
}

export interface RhinoCommandEvent {
  readonly path: string;
  readonly command: RhinoCommandState;
}

export interface RhinoCommandFinishedEvent {
  readonly path: string;
  readonly key: string;
  readonly ok: boolean;
  /** Lines that the command printed. */
  readonly output: readonly string[];
}

/** A change, a save or the closing of a document, as it was detected in Rhino. */
export interface RhinoEvent {
  readonly path: string;
  readonly kind: 'change' | 'closed' | 'saved';
  readonly source: 'editor' | 'agent' | 'rhino';
  readonly label: string | null;
  /** Ids of the first 200 changed objects. `count` is the number of all of them. */
  readonly ids: readonly string[];
  readonly count: number;
  readonly revision: string | null;
}

export type Rhino3DPatchResult =
  | (ModelPatch & { readonly status: 'ready' })
  /** Nothing has changed. */
  | { readonly status: 'none' }
  /** The whole model has to be prepared again. */
  | { readonly status: 'rebuild'; readonly reason: string }
  | { readonly status: 'offline' | 'failed'; readonly message: string };

export type RhinoOpenAnswer =
  /** "held" means that a Rhino instance already has the document open. */
  | { readonly status: 'held' | 'opening' | 'no_rhino' | 'no_addon' }
  | { readonly status: 'failed'; readonly message: string };

/** What to show in Rhino's own window: one of its panels, or the result of a command. */
export type RhinoShowRequest =
  | { readonly panel: string; readonly script?: undefined }
  | { readonly script: string; readonly panel?: undefined };

/** A command as a user would type it in Rhino. */
export interface RhinoCommandRequest {
  readonly script: string;
  readonly label: string;
}

export interface RhinoCaptureRequest {
  /** Name of a view. Without it, the active view is captured. */
  readonly view?: string;
  readonly width?: number;
  readonly height?: number;
}

export type RhinoEditKind = 'ops' | 'undo' | 'redo' | 'save' | 'command';

export interface RhinoJournalLine extends JournalLine {
  readonly document_serial?: number | null;
  readonly source?: 'editor' | 'agent' | 'rhino';
  readonly kind?: 'doc-changed' | 'saved' | RhinoEditKind;
  readonly ids: readonly string[];
  /** "observed", "applied", or the reason why an edit failed. */
  readonly result?: string;
  readonly revision_before?: string | null;
  readonly revision_after?: string | null;
}
