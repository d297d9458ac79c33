import type { JournalLine, LiveEvent, LiveState, OpenDocument } from '../live';
import type { PlanAttributes, PlanElement, PlanStory, ViewDrawing } from '../plan';
import type { PatchReach } from '../revision';

/** Version of the add-on that an Archicad instance has loaded. */
export interface AddonVersion {
  readonly version: string;
  /** Whether the add-on is Dolva's own build or the original that this build is based on. */
  readonly kind: 'dolva' | 'tapir';
  /** Whether the add-on is recent enough for all features of Dolva. */
  readonly ok: boolean;
}

export interface ArchicadLiveState extends LiveState {
  readonly document: 'open' | 'closed';
  readonly addon: AddonVersion | null;
  /** What the user should do about the add-on; null if nothing is needed, or if Archicad isn't running. */
  readonly addonProblem: string | null;
  /** Revision that a 3D model must cover; null while the project isn't followed. */
  readonly modelTo: string | null;
  /** Whether every change is detected, including those that the add-on doesn't report by itself. */
  readonly tracking: boolean;
  readonly savedAt: string | null;
  /** Type of the active window in Archicad, such as "FloorPlan". */
  readonly activeWindow: string | null;
}

export interface ArchicadLiveEvent extends LiveEvent {
  readonly kind: 'change' | 'opened' | 'saved' | 'closed' | 'project';
  /** Archicad's name for the event, if `kind` is "project". */
  readonly event?: string;
  readonly cause?: string | null;
}

/** Updates the plan on a page. */
export interface ArchicadPlanPatch {
  readonly path: string;
  readonly elements: readonly PlanElement[];
  readonly removed: readonly string[];
  /**
   * Number of elements that Archicad couldn't draw yet. They follow once its floor plan is the active window.
   */
  readonly pendingPolygons: number;
  readonly reach: PatchReach;
  readonly stories?: readonly PlanStory[];
  /** Pens, fills, layers and other attributes. Lists that could not be read are missing. */
  readonly attributes?: Partial<PlanAttributes>;
}

export interface ArchicadSelection {
  readonly path: string;
  readonly sequence: number;
  readonly guids: readonly string[];
  readonly truncated: boolean;
  readonly selectedCount: number;
  /**
   * Whether the selection is known to be made by the user. Each selection is first sent without this, and again
   * with it unless Archicad has only selected what an edit created.
   */
  readonly isByUser: boolean;
}

export interface ArchicadDocument extends OpenDocument {
  readonly archicad: number | null;
  readonly addon: AddonVersion | null;
}

export interface ArchicadJournalLine extends JournalLine {
  readonly ids: readonly string[];
}

export interface ArchicadFailure {
  readonly ok: false;
  readonly code: string;
  readonly message: string;
}

/** Request to read from the Archicad instance that has the project open. */
export interface ArchicadReadRequest {
  readonly path: string;
  readonly command: string;
  readonly parameters?: Readonly<Record<string, unknown>>;
  /** Whether the command is one of Archicad's own instead of one of the add-on. */
  readonly official?: boolean;
  readonly timeoutMs?: number;
}

export type ArchicadCallAnswer = { readonly ok: true; readonly result?: unknown } | ArchicadFailure;

export type ArchicadViewAnswer =
  | {
      readonly ok: true;
      readonly view: ViewDrawing;
      readonly cached: boolean;
      /** Explains why the view couldn't be read again and may be out of date. */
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

/** Changes what Archicad's own window shows, but never the project. */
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
  /** Whether to save the current project first instead of asking about unsaved changes. */
  readonly save?: boolean;
}

export type ArchicadProjectAnswer =
  | {
      readonly status: 'ok';
      readonly path?: string;
      /** Version of Archicad that has to open the file. */
      readonly archicad?: number;
    }
  | { readonly status: 'canceled' }
  | { readonly status: 'unsaved' | 'busy' | 'offline' | 'dialog'; readonly message: string }
  | { readonly status: 'failed'; readonly code: string; readonly message: string };

export type ArchicadSaveAnswer =
  | { readonly status: 'ok' }
  | { readonly status: 'busy' | 'offline' | 'dialog'; readonly message: string }
  | { readonly status: 'failed'; readonly code: string; readonly message: string };
