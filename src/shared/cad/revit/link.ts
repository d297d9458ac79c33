import type { JournalLine, LiveEvent, LiveState, ModelPatch } from '../live';
import type { PlanElement, PlanStory } from '../plan';
import type { PatchReach } from '../revision';

/** The view that Revit has in front. */
export interface RevitActiveView {
  readonly id: number;
  readonly name: string;
  /** Such as "FloorPlan". */
  readonly type: string;
  readonly level_id: number | null;
}

export interface RevitLiveState extends LiveState {
  readonly document: 'open' | 'closed';
  readonly activeView: RevitActiveView | null;
  /** Null until Revit has said. */
  readonly workshared: boolean | null;
  /** In milliseconds since 1970. */
  readonly savedAt: number | null;
}

/** A change, an undo, a save that was seen in Revit. */
export interface RevitEvent extends Pick<LiveEvent, 'path' | 't' | 'truncated' | 'revision'> {
  readonly kind: 'change' | 'undo' | 'redo' | 'saved' | 'synced';
  readonly source: 'editor' | 'agent' | 'revit';
  /** As Revit's own undo list names them. */
  readonly transactions: readonly string[];
  readonly operation: string | null;
  /** The first two hundred. */
  readonly ids: readonly number[];
}

/**
 * Brings a page's plan up to date. An element replaces the one with its GUID on the same story. Without
 * `progress` each is told with all its copies: it is gone from stories that the patch doesn't name.
 */
export interface RevitPatch {
  readonly path: string;
  readonly elements: readonly PlanElement[];
  /** Gone from every story. */
  readonly removed: readonly string[];
  /** Of those, what Revit itself has deleted: the plans of single views lose it, too. */
  readonly deleted?: readonly string[];
  readonly revision: string | null;
  /** The 3D model does not show the change yet. */
  readonly pending3d?: boolean;
  /** All of them, when one has changed. */
  readonly stories?: readonly PlanStory[];
  /** How far the levels have been read that come after the first. */
  readonly progress?: { readonly level: string; readonly done: number; readonly total: number };
  readonly views?: readonly RevitViewPatch[];
  /** Missing where the patch brings no changes, but elements that the plan lacked. */
  readonly reach?: PatchReach;
  /** The plan lacks levels that nobody is reading any more. */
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
  /** The ids of levels that are new, and of those that are gone. */
  readonly added: readonly number[];
  readonly removed: readonly number[];
}

/** The plan of a story in a view of its own. */
export interface RevitViewPlanRequest {
  readonly story: number;
  readonly kind: 'floor' | 'ceiling';
  /** Null for the story's own ceiling plan. */
  readonly viewId: number | null;
}

export interface RevitViewPlanContent {
  readonly story: number;
  readonly levelId: number;
  readonly viewId: number | null;
  readonly viewName: string | null;
  readonly kind: 'floor' | 'ceiling';
  /** Above the level. */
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
      /** Why it is an earlier one. */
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

/** Reads something from the Revit that has the document open. */
export interface RevitCallRequest {
  readonly path: string;
  readonly route: string;
  readonly query?: Readonly<Record<string, unknown>>;
  readonly body?: Readonly<Record<string, unknown>>;
  readonly timeoutMs?: number;
}

/** Changes what Revit's own window shows, never the document. */
export interface RevitUiRequest {
  readonly route: 'activate_view' | 'select';
  readonly body?: Readonly<Record<string, unknown>>;
}

export type RevitCallAnswer =
  | { readonly ok: true; readonly port: number; readonly data: unknown }
  /** `status` is that of HTTP, or 0 when no Revit answered. */
  | { readonly ok: false; readonly code: string; readonly status: number; readonly message: string };

/** A document as the Revit that has it open lists it. */
export interface RevitDocument {
  readonly path: string;
  readonly title: string | null;
  /** In front in its Revit; false when another one is. */
  readonly active: boolean | null;
  readonly serial: number | string | null;
  readonly revision: string | null;
  readonly is_workshared: boolean | null;
  /** In seconds since 1970. */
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
