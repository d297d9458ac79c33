import type { JournalLine, LiveState, ModelPatch } from '../live';
import type { PatchReach } from '../revision';
import type { RhinoCatalog, RhinoObject } from './document';

/** The command that runs in Rhino's own window, if any. */
export interface RhinoCommandState {
  readonly active: boolean;
  readonly depth: number;
  readonly name: string | null;
  /** What it asks for. */
  readonly prompt: string;
  /** It shows a dialog, which nothing but its user can close. */
  readonly dialog: boolean;
}

export interface RhinoLiveState extends LiveState {
  /** Names the document within its Rhino; null unless live. */
  readonly serial: number | null;
  /** New whenever Rhino opens the document. */
  readonly session: string | null;
  /** Grows with every change of the session. */
  readonly counter: number;
  /** There are changes that Rhino hasn't saved. */
  readonly modified: boolean;
  /** The revision that was saved last, or opened; null if that isn't known. */
  readonly savedTo: string | null;
  readonly command: RhinoCommandState | null;
  /** Rhino has to be started again before its plug-in can be talked to. */
  readonly outdated: boolean;
}

/** Brings a page's document up to date. */
export interface RhinoPatch {
  readonly path: string;
  /** New and changed ones. */
  readonly objects: readonly RhinoObject[];
  readonly removed: readonly string[];
  readonly reach: PatchReach;
  /** When layers, materials or the like have changed. */
  readonly catalog?: RhinoCatalog;
  /** The 3D model has to follow, too. */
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
  /** The lines that the command has written. */
  readonly output: readonly string[];
}

/** A change, a save or the closing of the document, as it was seen in Rhino. */
export interface RhinoEvent {
  readonly path: string;
  readonly kind: 'change' | 'closed' | 'saved';
  readonly source: 'editor' | 'agent' | 'rhino';
  readonly label: string | null;
  /** The first two hundred. */
  readonly ids: readonly string[];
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
  /** Held: some Rhino has the document open already. */
  | { readonly status: 'held' | 'opening' | 'no_rhino' | 'no_addon' }
  | { readonly status: 'failed'; readonly message: string };

/** What Rhino's own window is to show: one of its panels, or whatever a command brings up. */
export type RhinoShowRequest =
  | { readonly panel: string; readonly script?: undefined }
  | { readonly script: string; readonly panel?: undefined };

/** A command as it is typed in Rhino. */
export interface RhinoCommandRequest {
  readonly script: string;
  readonly label: string;
}

export interface RhinoCaptureRequest {
  /** The name of a view; the one in front without it. */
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
  /** "observed", "applied", or what became of an edit that failed. */
  readonly result?: string;
  readonly revision_before?: string | null;
  readonly revision_after?: string | null;
}
