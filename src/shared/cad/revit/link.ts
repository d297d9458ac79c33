import type { JournalLine, LiveEvent, LiveState, ModelPatch } from '../live';
import type { PlanElement, PlanStory } from '../plan';
import type { PatchReach } from '../revision';

/** The active view in Revit. */
export interface RevitActiveView {
  readonly id: number;
  readonly name: string;
  /** Type of the view, such as "FloorPlan". */
  readonly type: string;
  readonly level_id: number | null;
}

export interface RevitLiveState extends LiveState {
  readonly document: 'open' | 'closed';
  readonly activeView: RevitActiveView | null;
  /** Null until Revit has reported it. */
  readonly workshared: boolean | null;
  /** Time in ms since 1970. */
  readonly savedAt: number | null;
}

/** A change, an undo, a redo or a save that was detected in Revit. */
export interface RevitEvent extends Pick<LiveEvent, 'path' | 't' | 'truncated' | 'revision'> {
  readonly kind: 'change' | 'undo' | 'redo' | 'saved' | 'synced';
  readonly source: 'editor' | 'agent' | 'revit';
  /** Names of the transactions in Revit's undo list. */
  readonly transactions: readonly string[];
  readonly operation: string | null;
  /** Ids of at most 200 changed elements. */
  readonly ids: readonly number[];
  /** Those of `ids` that are new. Missing if Revit doesn't say. */
  readonly added?: readonly number[];
}

/**
 * Updates the plan on a page. An element replaces the one with its GUID on the same story. Without
 * `progress`, the patch contains each element on all its stories, so the element is removed from stories that
 * the patch doesn't mention.
 */
export interface RevitPatch {
  readonly path: string;
  readonly elements: readonly PlanElement[];
  /** Elements to remove from every story. */
  readonly removed: readonly string[];
  /** Removed elements that Revit has deleted. They are also removed from the plans of single views. */
  readonly deleted?: readonly string[];
  readonly revision: string | null;
  /** Whether the 3D model doesn't show the change yet. */
  readonly pending3d?: boolean;
  /** Index of a story that was read again. Elements that the patch lacks are removed from it. */
  readonly wholeStory?: number;
  /** All stories, if one of them may have changed. */
  readonly stories?: readonly PlanStory[];
  /** Progress in reading the levels after the first one. */
  readonly progress?: { readonly level: string; readonly done: number; readonly total: number };
  readonly views?: readonly RevitViewPatch[];
  /** Missing if the patch contains no changes, only elements that the plan lacked. */
  readonly reach?: PatchReach;
  /** Whether the plan lacks levels, and no read in progress will add them. */
  readonly isPartial?: true;
}

export interface RevitViewPatch {
  readonly viewId: number;
  readonly story: number;
  readonly elements: readonly PlanElement[];
  readonly removed: readonly string[];
  readonly revision: string | null;
}

export interface RevitLevelSync {
  readonly stories: readonly PlanStory[];
  /** Ids of new levels. `removed` has those of deleted ones. */
  readonly added: readonly number[];
  readonly removed: readonly number[];
}

/** Request for the plan of a story in a view of its own. */
export interface RevitViewPlanRequest {
  readonly story: number;
  readonly kind: 'floor' | 'ceiling';
  /** Id of the view; null for the story's default ceiling plan. */
  readonly viewId: number | null;
}

export interface RevitViewPlanContent {
  readonly story: number;
  readonly levelId: number;
  readonly viewId: number | null;
  readonly viewName: string | null;
  readonly kind: 'floor' | 'ceiling';
  /** Height of the cut plane above the level, in metres. */
  readonly cutHeight: number | null;
  readonly scale: number | null;
  readonly sheet: PlanStory['viewSheet'] | null;
  readonly elements: readonly PlanElement[];
  readonly revision: string | null;
}

export type RevitViewPlan =
  | (RevitViewPlanContent & {
      readonly status: 'ready';
      readonly source: 'cache' | 'read';
      /** Explains why an earlier plan is shown. */
      readonly warning?: string;
    })
  | { readonly status: 'none' | 'offline' | 'busy' | 'failed'; readonly message: string };

export type Revit3DPatchResult =
  | (ModelPatch & { readonly status: 'ready' })
  /** Nothing has changed. */
  | { readonly status: 'none' }
  /** The whole model has to be prepared again. */
  | { readonly status: 'rebuild'; readonly reason: string }
  | { readonly status: 'offline' | 'failed'; readonly message: string };

/** Request to read from the Revit instance that has the document open. */
export interface RevitCallRequest {
  readonly path: string;
  readonly route: string;
  readonly query?: Readonly<Record<string, unknown>>;
  readonly body?: Readonly<Record<string, unknown>>;
  readonly timeoutMs?: number;
}

/** Changes what Revit's own window shows, but never the document. */
export interface RevitUiRequest {
  readonly route: 'activate_view' | 'select';
  readonly body?: Readonly<Record<string, unknown>>;
}

export type RevitCallAnswer =
  | { readonly ok: true; readonly port: number; readonly data: unknown }
  /** `status` is the HTTP status, or 0 if Revit didn't respond. */
  | { readonly ok: false; readonly code: string; readonly status: number; readonly message: string };

/** An open document, as its Revit instance lists it. */
export interface RevitDocument {
  readonly path: string;
  readonly title: string | null;
  /** Whether this is the active document; false if another one is. */
  readonly active: boolean | null;
  readonly serial: number | string | null;
  readonly revision: string | null;
  readonly is_workshared: boolean | null;
  /** Time in seconds since 1970. */
  readonly saved_at: number | null;
  readonly synced_at: number | null;
}

export interface RevitOpenDocument extends RevitDocument {
  readonly port: number;
}

export interface RevitJournalLine extends JournalLine {
  readonly source?: 'editor' | 'agent' | 'revit';
  readonly kind?: 'doc-changed' | 'undo' | 'redo' | 'doc-saved' | 'doc-synced' | 'ops' | 'save';
  readonly ids: readonly number[];
  readonly result?: 'observed' | 'requested' | 'posted' | 'applied' | 'replayed' | 'failed' | 'unknown';
  readonly warnings?: readonly string[];
  readonly revision_before?: string | null;
  readonly revision_after?: string | null;
  readonly created?: readonly number[];
  readonly view?: RevitActiveView | null;
  readonly transactions?: readonly string[];
  readonly truncated?: boolean;
}
