import type { JournalLine, LiveEvent, LiveState, OpenDocument } from '../live';
import type { PlanElement, PlanStory, ViewDrawing } from '../plan';
import type { PatchReach } from '../revision';

/** The version of the add-on in one Archicad. */
export interface ArchicadPlugin {
  readonly version: string;
  /** Dolva's own build, or the one that it is made from. */
  readonly kind: 'dolva' | 'tapir';
  /** New enough for everything that Dolva does. */
  readonly ok: boolean;
}

export interface ArchicadLiveState extends LiveState {
  readonly document: 'open' | 'closed';
  readonly addon: ArchicadPlugin | null;
  /** What to do about the add-on; null when there is nothing to do, or no Archicad. */
  readonly addonProblem: string | null;
  /** The revision that a 3D model has to cover; null while nobody follows the project. */
  readonly modelTo: string | null;
  /** Every change is seen, also those that the add-on does not report by itself. */
  readonly tracking: boolean;
  readonly savedAt: string | null;
  /** The kind of window that Archicad has in front, such as "FloorPlan". */
  readonly activeWindow: string | null;
}

export interface ArchicadLiveEvent extends LiveEvent {
  readonly kind: 'change' | 'opened' | 'saved' | 'closed' | 'project';
  /** As Archicad names them, for an event of the project. */
  readonly event?: string;
  readonly cause?: string | null;
}

/** Brings a page's plan up to date. */
export interface ArchicadPlanPatch {
  readonly path: string;
  readonly elements: readonly PlanElement[];
  readonly removed: readonly string[];
  /** How many elements Archicad could not draw yet; they follow when its floor plan is in front. */
  readonly pendingPolygons: number;
  readonly reach: PatchReach;
  readonly stories?: readonly PlanStory[];
}

export interface ArchicadSelection {
  readonly path: string;
  readonly sequence: number;
  readonly guids: readonly string[];
  readonly truncated: boolean;
  readonly selectedCount: number;
}

export interface ArchicadDocument extends OpenDocument {
  readonly archicad: number | null;
  readonly addon: ArchicadPlugin | null;
}

export interface ArchicadJournalLine extends JournalLine {
  readonly ids: readonly string[];
}

export interface ArchicadFailure {
  readonly ok: false;
  readonly code: string;
  readonly message: string;
}

/** Reads something from the Archicad that has the project open. */
export interface ArchicadReadRequest {
  readonly path: string;
  readonly command: string;
  readonly parameters?: Readonly<Record<string, unknown>>;
  /** One of Archicad's own commands instead of the add-on's. */
  readonly official?: boolean;
  readonly timeoutMs?: number;
}

export type ArchicadCallAnswer = { readonly ok: true; readonly result?: unknown } | ArchicadFailure;

export type ArchicadViewAnswer =
  | {
      readonly ok: true;
      readonly view: ViewDrawing;
      readonly cached: boolean;
      /** It could not be read anew, so it may be old. */
      readonly warning?: string;
    }
  | ArchicadFailure;

const ARCHICAD_UI_ROUTES = [
  'select',
  'deselect',
  'zoom',
  'show_3d',
  'activate_story',
  'layer_combination',
  'model_view_options',
  'graphic_override',
  'pen_set',
  'structure_display',
  'renovation_filter',
  'design_option_combination',
  'scale',
  'suspend_groups',
] as const;

export type ArchicadUiRoute = (typeof ARCHICAD_UI_ROUTES)[number];

/** Changes what Archicad's own window shows, never the project. */
export interface ArchicadUiRequest {
  readonly route: ArchicadUiRoute;
  readonly body?: {
    readonly guids?: readonly string[];
    readonly add?: boolean;
    readonly storyIndex?: number;
    readonly attributeId?: string;
    readonly name?: string;
    readonly structureDisplay?: string;
    readonly scale?: number;
    readonly suspend?: boolean;
  };
}

export interface ArchicadProjectRequest {
  readonly action: 'new' | 'open' | 'saveAs' | 'teamwork';
  /** Saves first, and asks nothing about changes. */
  readonly save?: boolean;
  /** What to do with the other project's file: only "choose" it, or "take" the one that was chosen last. */
  readonly file?: 'choose' | 'take';
}

export type ArchicadProjectAnswer =
  | {
      readonly status: 'ok';
      readonly path?: string;
      /** The file is for this version, which has to open it. */
      readonly archicad?: number;
    }
  | { readonly status: 'canceled' | 'chosen' }
  | { readonly status: 'unsaved' | 'busy' | 'offline' | 'dialog'; readonly message: string }
  | { readonly status: 'failed'; readonly code: string; readonly message: string };

export type ArchicadSaveAnswer =
  | { readonly status: 'ok' }
  | { readonly status: 'busy' | 'offline' | 'dialog'; readonly message: string }
  | { readonly status: 'failed'; readonly code: string; readonly message: string };
