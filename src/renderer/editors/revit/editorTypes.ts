import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';
import type {
  PlanAnnotation,
  PlanDocument,
  PlanElement,
  PlanPoint,
  PlanStory,
} from '../../../shared/cad/plan';
import type { RevitEvent, RevitLiveState, RevitPatch } from '../../../shared/cad/revit/link';
import type {
  RevitCreateOp,
  RevitElementDetails,
  RevitLookupOp,
  RevitOpsReply,
  RevitParameter,
} from '../../../shared/cad/revit/operations';
import type { Notice, Stop } from '../../../shared/lifecycle';
import type { PrepareResult } from '../../../shared/records/models';
import type { ReadonlyStore } from '../../kit/readonlyStore';
import type { HostModelLoad, HostModelView3DHandle } from '../../models/live/hostViewTypes';
import type { PlanCanvasHandle, PlanCanvasProps } from '../../plans/canvas/planCanvasTypes';
import type { PlanView } from '../../plans/planTypes';
import type { DrawingToolSession } from '../../plans/tools/DrawingToolSession';
import type { EditGhost, PreviewShape } from '../../plans/tools/previewShapes';
import type { DrawingTool, ToolContext, ToolSpec, ToolUiState } from '../../plans/tools/toolTypes';
import type { WaitingEdit } from '../kit/edits/EditQueue';
import type { EditOutcome, PlacementStatus } from '../kit/edits/outcome';
import type { OptionContext, OptionLists, ToolOption } from './options/toolOption';
import type { PlacementKind, PlacementValues, ValueSource, ValuesFor } from './tools/placement/defaults';
import type { RevitSketchKind } from './tools/sketch/kinds';
import type { RevitToolCommand } from './tools/toolCommands';

/**
 * Types shared by the parts of the Revit editor. Lengths are in metres and angles in degrees. Element ids are
 * Revit's: strings in the editor, numbers in everything that is sent to Revit.
 */

type Ids = readonly string[];
type Fields = Readonly<Record<string, unknown>>;
type Point3 = readonly [x: number, y: number, z: number];

// Data that Revit returns for a document

export interface RevitBridgeStatus {
  /**
   * Capabilities of the Revit bridge: phase 1 only reads, 2 edits elements, 3 to 5 create more and more kinds
   * of elements.
   */
  readonly bridge?: { readonly implemented_phase?: number };
  readonly documents?: readonly {
    readonly path: string;
    readonly active?: boolean;
    readonly is_workshared?: boolean | null;
    readonly units?: Fields;
  }[];
}

export interface RevitLevel {
  readonly id: number;
  readonly name: string;
  readonly elevation_m: number;
  readonly project_elevation_m?: number;
}

export interface RevitViewRecord {
  readonly id: number;
  readonly name: string;
  /** For example "FloorPlan", "CeilingPlan" or "ThreeD". */
  readonly type: string;
  readonly level_id: number | null;
  readonly is_template: boolean;
  readonly scale?: number | null;
  readonly discipline?: string | null;
  readonly detail_level?: string | null;
  readonly view_family?: string | null;
  /** Number and name of the sheet, if the view is a sheet itself. */
  readonly sheet?: { readonly number: string; readonly name: string | null } | null;
  /** The sheet that the view is placed on. */
  readonly placed_on?: { readonly sheet_number: string; readonly sheet_name: string | null } | null;
}

export interface RevitCategory {
  readonly builtin: string;
  readonly name: string;
  /** "Model" for categories of building elements. */
  readonly type?: string;
  readonly count?: number;
}

/** Element type as listed by Revit. */
export interface RevitTypeRecord {
  readonly id: number;
  readonly name: string;
  readonly family: string | null;
  readonly category: { readonly builtin: string; readonly name: string } | null;
  readonly dims?: RevitTypeSizes | null;
  readonly shape?: string | null;
  /** How the family is placed, such as "OneLevelBased" or "FaceBased". */
  readonly placement?: string | null;
  readonly is_default?: boolean;
}

export interface RevitTypeSizes {
  readonly width_m?: number;
  readonly depth_m?: number;
  readonly height_m?: number;
  readonly diameter_m?: number;
  readonly sill_m?: number;
}

/** Id and name of a phase, workset, line style, system or similar record. */
export interface RevitNamed {
  readonly id: number;
  readonly name: string;
}

export type RevitParameters = Readonly<Record<string, RevitParameter>>;

// Edits

export type RevitValue = number | string | { readonly id: number };

/** Change of existing elements. `RevitEditsController` turns it into an operation for Revit. */
export type RevitEditSpec =
  | {
      readonly type: 'set';
      /** Key of the parameter, such as "ALL_MODEL_MARK". */
      readonly key: string;
      readonly name?: string;
      readonly value: RevitValue;
      /** Text shown until Revit responds. */
      readonly display?: string;
      /**
       * Value that the user saw before typing. Revit refuses the edit if the parameter has another value by now.
       * By default, this is the latest known value.
       */
      readonly seen?: unknown;
    }
  | {
      readonly type: 'type';
      readonly typeId: number;
      readonly typeName: string;
      readonly family?: string;
    }
  | { readonly type: 'move'; readonly by: Point3 }
  /** Rotates counter-clockwise about a vertical axis. */
  | { readonly type: 'rotate'; readonly angleDeg: number; readonly origin: Point3 }
  | { readonly type: 'pin'; readonly pinned: boolean }
  | { readonly type: 'workset'; readonly id: number; readonly name?: string }
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'delete'; readonly cascade: 'refuse' | 'allow' };

/** New elements requested by a placement tool. Must not be modified after it has been passed on. */
export interface RevitCreateSpec {
  readonly type: 'create';
  /** A new UUID. */
  readonly key: string;
  readonly label: string;
  /** Matches the `tool` of the `RevitToolSpec`. */
  readonly tool: string;
  readonly story: number;
  /** The `data` of an operation may contain `RevitOpRef`s and `RevitPlacementRef`s. */
  readonly ops: readonly RevitCreateOp[];
  /** Keys of the operations whose elements count as placed, without fittings and other extras. */
  readonly primary: Ids;
  /** Shapes drawn until the new elements arrive. */
  readonly ghost: readonly PreviewShape[];
  /** Ids of the elements that the new ones are placed on or joined to. */
  readonly dependsOn: Ids;
  /** Id of the view in which the elements are created; null for none. */
  readonly viewId?: number | null;
  /** Whether the elements are visible in their view only. */
  readonly annotation?: boolean;
}

/** Refers, in the data of an operation, to an element created by an earlier placement in the same tab. */
export interface RevitPlacementRef {
  /** Key of the operation that created the element. */
  readonly $created: string;
  readonly index: number;
}

export interface RevitCreateResult {
  /** Summary that is enough for most tools; `outcome` has the details. */
  readonly status: PlacementStatus;
  /** Ids of the created elements, keyed by operation. */
  readonly created: ReadonlyMap<string, readonly number[]>;
  readonly touched: readonly number[];
  readonly outcome: RevitOutcome;
}

export type RevitOutcome = EditOutcome<RevitOpsReply>;

/** An edit that waits until the agent has finished. */
export interface RevitPendingOp extends WaitingEdit {
  readonly spec: RevitEditSpec | RevitCreateSpec;
  readonly ids: Ids;
}

export interface RevitImageView {
  readonly id: number;
  readonly name: string;
  readonly type: string;
  readonly sheet?: RevitViewRecord['sheet'];
}

/**
 * Makes all changes to the model. Only the read methods marked below reject: every other failure has already
 * been reported to the user. `ids` defaults to the selection.
 */
export interface RevitEditsController {
  runEdit(edit: RevitEditSpec, ids?: Ids): Promise<RevitOutcome>;
  /** Asks for confirmation first if there are many elements. */
  deleteSelection(ids?: Ids): void;
  rotateSelection(angleDeg: number, ids?: Ids): Promise<void>;
  /**
   * Calls `onRetry` with the key to send again when the user chooses to retry. Without `onRetry`, the retry
   * runs and its result is not reported to the caller.
   */
  runCreate(spec: RevitCreateSpec, onRetry?: (key: string) => void): Promise<RevitCreateResult>;
  /** Undo and redo resolve once Revit has reported the step. */
  undo(): Promise<RevitOutcome>;
  redo(): Promise<RevitOutcome>;
  /** Synchronizes a workshared model and saves any other, unless `sync` is given. */
  save(sync?: boolean): Promise<RevitOutcome>;
  /** Sends one waiting edit, or all of them. */
  applyPending(id?: string): Promise<void>;
  discardPending(id?: string): void;
  workshared(): boolean;

  /** Returns whether Revit returned the details. */
  refreshDetails(ids: Ids): Promise<boolean>;
  /** Returns parameters of the type, overridden by those of the element. */
  readParameters(ids: Ids, keys: readonly string[]): Promise<ReadonlyMap<string, RevitParameters>>;
  /** Rejects if Revit can't return the records. */
  lookup(what: RevitLookupOp['what'], category?: string): Promise<readonly RevitNamed[]>;
  /**
   * Returns the types of a category, or of a class such as "class:TextNoteType". Rejects if Revit can't
   * return them.
   */
  loadTypes(key: string): Promise<readonly RevitTypeRecord[]>;
  loadPlaceableTypes(keys: readonly string[]): Promise<readonly RevitTypeRecord[]>;
  /** Rejects if Revit can't return the revisions. */
  revisions(): Promise<readonly (RevitNamed & { readonly sequence: number | null })[]>;
  /** Returns the phase of a view, in which its new elements are created. Rejects if Revit doesn't respond. */
  viewPhase(viewId: number): Promise<RevitNamed | null>;
  /** Returns the ids of the elements that an operation of an earlier placement created. */
  createdBy(opKey: string): readonly number[] | undefined;
  syncLevels(): Promise<void>;

  hideElements(ids?: Ids): void;
  isolateElements(ids?: Ids): void;
  hideCategory(ids?: Ids): void;
  isolateCategory(ids?: Ids): void;
  unhideElements(ids?: Ids): void;
  resetOverrides(): void;
  toggleReveal(): void;
  openImageView(view: RevitImageView): void;
}

// State of the editor

/**
 * An open view. Its id is "plan:<story>" for the main plan of a story, "planview:<view>" for other plans, and
 * "view:<view>" for views shown as an image.
 */
export interface RevitOpenView {
  readonly id: string;
  readonly kind: 'plan' | 'ceiling' | '3d' | 'image';
  readonly story: number | null;
  readonly title: string;
  readonly viewId?: number;
  readonly viewType?: string;
}

/** Plan of a "planview:" view. */
export interface RevitShownPlan {
  readonly status: 'loading' | 'ready' | 'none' | 'failed';
  readonly elements: readonly PlanElement[];
  readonly viewId: number | null;
  readonly viewName: string | null;
  readonly cutHeight: number | null;
  readonly scale: number | null;
  readonly sheet: PlanStory['viewSheet'] | null;
  readonly revision: string | null;
  /** Why there is no plan, or why the plan is outdated. */
  readonly message?: string;
}

/** Elements hidden in one view of this tab. Revit's own view stays unchanged. */
export interface RevitViewOverrides {
  readonly hidden: Ids;
  /** If set, only these elements are shown. */
  readonly isolated: Ids | null;
  /** Whether hidden elements are shown and highlighted. */
  readonly reveal: boolean;
}

export interface RevitViewControls {
  readonly visualStyle: 'wireframe' | 'hidden_line' | 'shaded';
  readonly detailLevel: 'Coarse' | 'Medium' | 'Fine';
}

/** Preview of elements that Revit is still creating. */
export interface RevitGhost extends EditGhost {
  readonly key: string;
  /** Ids of the created elements; null until Revit responds. */
  readonly created: Ids | null;
  /** First revision of the plan that includes the elements. */
  readonly until: string | null;
}

/** Movement in the plan: a rotation about the origin by `turn` degrees, then a translation. */
export interface RevitMove {
  readonly dx: number;
  readonly dy: number;
  readonly turn?: number;
}

/** An edit that was sent to Revit. It is drawn until the plan contains it. */
export interface RevitSentEdit {
  readonly spec: RevitEditSpec;
  /** Elements that the plan of the model still shows without the edit. */
  readonly ids: Ids;
  /** Elements that plans of single views still show without the edit. Revit is asked for these plans later. */
  readonly viewIds: Ids;
  /** First revision that contains the edit. Undefined until Revit responds, null if it reports none. */
  readonly until?: string | null;
}

/** Edits drawn before the plan contains them. `optimisticElements` adds edits that wait for the agent. */
export interface RevitOptimisticState {
  /** Keyed by operation, in the order in which the user made them. */
  readonly sent: ReadonlyMap<string, RevitSentEdit>;
  readonly added: ReadonlyMap<string, RevitGhost>;
}

/** What a plan shows differently because of optimistic edits. */
export interface RevitOptimisticElements {
  readonly hidden: ReadonlySet<string>;
  readonly moved: ReadonlyMap<string, RevitMove>;
  readonly params: ReadonlyMap<string, RevitParameters>;
  readonly added: ReadonlyMap<string, RevitGhost>;
}

export interface RevitHistoryEntry {
  /** ISO 8601 time. */
  readonly t: string;
  /** "editor" for requests of this tab; the other two for changes observed in the model. */
  readonly source: 'editor' | 'agent' | 'revit';
  readonly kind:
    | ('ops' | 'save' | 'doc-changed' | 'undo' | 'redo' | 'saved' | 'synced')
    /** Spellings used in the journal. */
    | ('doc-saved' | 'doc-synced');
  readonly ids: readonly number[];
  readonly op?: string;
  readonly result:
    | ('applied' | 'replayed' | 'failed' | 'refused' | 'unknown')
    | ('observed' | 'requested' | 'posted');
  readonly label?: string;
  readonly created?: readonly number[];
  readonly warnings?: readonly string[];
  readonly transactions?: readonly string[];
  readonly revision_before?: string | null;
  readonly revision_after?: string | null;
  /** Whether the entry comes from a log shared by several models, so that it may belong to another model. */
  readonly unattributed?: boolean;
}

/** Dialog shown over the view, with the data it needs. */
export type RevitDialog =
  /** Dialog used by a single command, which provides the component. */
  | { readonly kind: 'own'; readonly Dialog: ComponentType<RevitDialogProps> }
  | RevitPrompt
  | RevitSheetQuestion;

export interface RevitDialogProps {
  /** False while the dialog fades out. */
  readonly isOpen: boolean;
  onClose(): void;
}

/** Asks for confirmation before an annotation is added to a view on a sheet. */
export interface RevitSheetQuestion {
  readonly kind: 'sheetQuestion';
  readonly viewName: string;
  readonly sheet: { readonly number: string; readonly name: string | null };
  readonly label: string;
  readonly resolve: (goOn: boolean) => void;
}

/** Asks for one line of text. */
export interface RevitPrompt {
  readonly kind: 'prompt';
  readonly title: string;
  readonly label: string;
  readonly okLabel: string;
  readonly isNumber?: boolean;
  readonly defaultValue?: string;
  readonly placeholder?: string;
  readonly hint?: string;
  readonly onOk: (text: string) => void;
}

/** Element type that the running tool can place. */
export interface RevitPlaceableType {
  readonly id: number;
  readonly name: string;
  readonly family: string | null;
  /** Built-in name of the category. */
  readonly category: string | null;
  readonly categoryName: string | null;
  readonly dims: RevitTypeSizes | null;
  readonly shape: 'rect' | 'round' | 'oval' | null;
  readonly placement: string | null;
  readonly isDefault: boolean;
}

export type PlacementValue = string | number | boolean | null;

/** Built-in name of a category of Revit. */
export type RevitCategoryName = `OST_${string}`;
/** Where a tool finds the types it offers: a category, or a class such as "class:TextNoteType". */
export type RevitTypeSource = RevitCategoryName | `class:${string}`;

/** Settings for the next elements that a tool places. */
export interface RevitPlacementState<Source extends ValueSource = PlacementKind> {
  readonly tool: string;
  readonly categories: readonly RevitTypeSource[];
  readonly type: RevitPlaceableType | null;
  /** State of the list of types. Absent once Revit has returned it, or if the tool has no types. */
  readonly typeList?: 'reading' | 'failed';
  /** Names in capitals are Revit parameters; all others are settings of the tool. */
  readonly values: PlacementValues<Source>;
  /**
   * Defaults that the tool proposed when it started. Values that still equal them were not chosen by the
   * user.
   */
  readonly proposed?: PlacementValues<Source>;
}

export interface SketchLine {
  readonly id: string;
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  readonly slope?: boolean;
  readonly angle?: number;
  /** Id of the wall whose face the line follows. */
  readonly wall?: string;
}

export interface RevitSketch {
  readonly label: string;
  /** Whether the sketch is an open path instead of a closed outline. */
  readonly open: boolean;
  /** Whether lines of the sketch may define slopes. */
  readonly slopes: boolean;
  readonly mode: 'line' | 'rect' | 'polygon' | 'pickWalls' | 'pickLines' | 'select';
  readonly segments: readonly SketchLine[];
  readonly selected: string | null;
  readonly problem: string | null;
}

/** Text note that the user is typing on the plan. */
export interface TextEditState {
  readonly mode: 'new' | 'edit';
  /** Upper left corner of the note. */
  readonly at: PlanPoint;
  /** Width on paper in mm; null for a note without line wrapping. */
  readonly widthMm: number | null;
  readonly value: string;
  readonly viewId: number;
  readonly story: number;
  /** View in which the user began the note. */
  readonly view: RevitOpenView;
  /** Id of the existing note, if one is being edited. */
  readonly id?: string;
  readonly original?: string;
  readonly sizeMm?: number;
  readonly align?: PlanAnnotation['align'];
  /** Point that the arrow of a new note points to. */
  readonly leader?: PlanPoint;
  /** Request that Revit rejected, if there was one. */
  readonly refused?: RevitCreateSpec;
}

export interface RevitKnownDetails {
  /** Null for an element unknown to Revit. */
  readonly record: RevitElementDetails | null;
  /** Revision at which the record was read, or null if Revit didn't report it. */
  readonly readAt: string | null;
  /**
   * Revision of the change that made the record outdated, or null if Revit didn't report it. Undefined while the
   * record is current.
   */
  readonly changedAt?: string | null | undefined;
}

export interface RevitDocState {
  /** Path of the document, or web address of a plan. */
  readonly src: string;
  readonly phase: 'loading' | 'ready' | 'blocked' | 'error';
  readonly plan: PlanDocument | null;
  readonly prepared: PrepareResult | null;
  readonly error: string | null;
  /** The last five progress messages. */
  readonly progressLines: readonly string[];
  /** Progress of reading levels; null once all have been read. */
  readonly levelProgress: RevitPatch['progress'] | null;
  readonly refreshing: boolean;
  /** Why the last refresh returned nothing newer than the current plan; null if it succeeded. */
  readonly unread: string | null;

  readonly status: RevitBridgeStatus | null;
  readonly levels: readonly RevitLevel[];
  readonly views: readonly RevitViewRecord[];
  readonly categories: readonly RevitCategory[];
  readonly catalogLoaded: boolean;

  /** Keyed by element id. */
  readonly details: ReadonlyMap<string, RevitKnownDetails>;
  readonly detailsLoading: boolean;
  /** Incremented whenever details must be read again. */
  readonly detailsVersion: number;
  /** Revisions at which others changed elements, keyed by element id. The plan may not show the change yet. */
  readonly othersChanges: ReadonlyMap<string, string>;

  readonly openViews: readonly RevitOpenView[];
  readonly activeViewId: string | null;
  /** Keyed by the id of the open view. */
  readonly viewPlans: ReadonlyMap<string, RevitShownPlan>;
  readonly viewOverrides: ReadonlyMap<string, RevitViewOverrides>;
  readonly viewControls: ReadonlyMap<string, RevitViewControls>;
  /** Number of times that the plan has been replaced by a newer one. */
  readonly planRefreshes: number;
  /**
   * Incremented whenever data that Revit has listed may be outdated, such as types, phases and line styles.
   */
  readonly listsVersion: number;

  /** Ids in the order in which the elements were selected. */
  readonly selected: Ids;
  readonly hovered: string | null;
  /** Whether dragging draws a selection box. */
  readonly areaSelect: boolean;

  readonly ribbonTab: string;
  readonly tool: string | null;
  readonly toolUi: ToolUiState | null;
  readonly placement: RevitPlacementState | null;
  /** Last settings of each tool, keyed by the tool and by `placementKey`. */
  readonly placementByTool: ReadonlyMap<string, RevitPlacementState>;
  readonly lastPlaced: Ids;
  readonly sketch: RevitSketch | null;
  readonly textEdit: TextEditState | null;

  /** The first dialog is open; the others wait until it closes. */
  readonly dialogs: readonly RevitDialog[];

  /** Number of edits, undo steps and saves to which Revit has not responded. */
  readonly inflight: number;
  /** Time in ms at which the first of these requests was sent. */
  readonly inflightSince: number;
  /** Edits that wait for the agent. Only `edits` changes this list. */
  readonly pendingOps: readonly RevitPendingOp[];
  readonly optimistic: RevitOptimisticState;
  /** Sorted by time, newest last. */
  readonly history: readonly RevitHistoryEntry[];
  readonly historyLoaded: boolean;

  readonly live: RevitLiveState | null;
  readonly agentBusy: boolean;
  /** Latest revision that this tab has seen. */
  readonly revision: string | null;
  readonly lastSaved: { readonly at: number; readonly kind: 'saved' | 'synced' } | null;
  /** Text of a dialog that keeps Revit from responding. */
  readonly hostDialog: string | null;

  /** Whether the 3D model has elements to show. */
  readonly modelReady: boolean;
  readonly modelLoad: HostModelLoad;
  /** Whether the 3D model must be exported again. */
  readonly stale3d: boolean;
  /** Whether there are changes that can be patched into the 3D model. */
  readonly pending3d: boolean;
  readonly editCount: number;
  /** Time of the last edit in ms; 0 if the 3D model should be updated at once. */
  readonly lastEditAt: number;
  readonly modelRefresh: number;
}

type Change<Value> = Partial<Value> | ((value: Value) => Partial<Value>);

/** Each action updates the state in one step. */
export interface RevitDocActions {
  startLoading(): void;
  setPlan(plan: PlanDocument, prepared: PrepareResult | null): void;
  setBlocked(prepared: PrepareResult): void;
  setError(message: string, prepared?: PrepareResult): void;
  pushProgress(line: string): void;
  applyPatch(patch: RevitPatch): void;
  setCatalog(fields: Partial<Pick<RevitDocState, 'status' | 'levels' | 'views' | 'categories'>>): void;
  setUnread(reason: string | null): void;
  setRefreshing(isRefreshing: boolean): void;
  /** Marks the plan as replaced by a newer one, and all details as outdated. */
  noteReplaced(): void;

  /** Stores complete details of elements. */
  setDetails(records: ReadonlyMap<string, RevitElementDetails | null>, revision?: string | null): void;
  /** Merges partial details returned after an edit. */
  mergeDetails(
    records: ReadonlyMap<string, Partial<RevitElementDetails> | null>,
    revision?: string | null,
  ): void;
  /** Marks the details of these elements as outdated. */
  staleDetails(ids: Ids, revision: string | null): void;
  /** Marks all details and lists as outdated, because changes in Revit may not have been reported. */
  noteMissedChanges(): void;
  setDetailsLoading(isLoading: boolean): void;

  /** Opens a view, or brings it to the front if it is open. */
  openView(view: RevitOpenView): void;
  closeView(id: string): void;
  activateView(id: string): void;
  setViewPlan(openViewId: string, plan: RevitShownPlan): void;
  hideInView(openViewId: string, ids: Ids): void;
  isolateInView(openViewId: string, ids: Ids): void;
  unhideInView(openViewId: string, ids: Ids): void;
  resetOverrides(openViewId: string): void;
  setReveal(openViewId: string, on: boolean): void;
  setViewControls(openViewId: string, controls: Partial<RevitViewControls>): void;

  hover(id: string | null): void;
  pick(id: string | null, additive: boolean): void;
  pickMany(ids: Ids, additive: boolean): void;
  setSelected(ids: Ids): void;
  setAreaSelect(on: boolean): void;

  setRibbonTab(tab: string): void;
  /** Null ends the tool and clears its state. */
  setTool(tool: string | null): void;
  setToolUi(toolUi: ToolUiState | null): void;
  setLastPlaced(ids: Ids): void;
  setPlacement(placement: RevitPlacementState | null): void;
  updatePlacement(change: Change<RevitPlacementState>): void;
  setSketch(sketch: RevitSketch | null): void;
  updateSketch(change: Change<RevitSketch>): void;
  setTextEdit(note: TextEditState | null): void;
  updateTextEdit(change: Change<TextEditState>): void;

  /** Adds a dialog to the queue. It opens once the others are closed, so that text typed there is kept. */
  openDialog(dialog: RevitDialog): void;
  closeDialog(dialog: RevitDialog): void;

  beginOp(): void;
  endOp(): void;
  addGhost(ghost: RevitGhost): void;
  settleGhost(key: string, created: Ids, until: string | null): void;
  dropGhost(key: string): void;
  /** Draws an edit that was sent to Revit, or replaces the one with this key. */
  drawSentEdit(key: string, edit: RevitSentEdit): void;
  dropSentEdit(key: string): void;
  setPendingOps(ops: readonly RevitPendingOp[]): void;

  setRevision(revision: string): void;
  setHistory(entries: readonly RevitHistoryEntry[]): void;
  appendHistory(entry: RevitHistoryEntry): void;
  noteEvent(event: RevitEvent): void;
  noteSaved(kind: 'saved' | 'synced', at: number): void;
  setLive(live: RevitLiveState): void;
  setHostDialog(text: string | null): void;

  setModelReady(isReady: boolean): void;
  setModelLoad(load: HostModelLoad): void;
  /** Marks the pending changes as being patched into the 3D model. */
  beginModelPatch(): void;
  markStale3d(): void;
  bumpModelRefresh(): void;
}

export type RevitDocStore = ReadonlyStore<RevitDocState & RevitDocActions>;

/** Runs the drawing tools of a tab, one at a time. Each is started with a `RevitToolSpec`. */
export type RevitToolHost = Omit<DrawingToolSession<RevitDocState>, 'command' | 'pressed'> & {
  command(id: RevitToolCommand): void;
  /** Returns undefined for commands that don't belong to the running tool. */
  pressed(id: RevitToolCommand): boolean | undefined;
};

export interface ShownPicture {
  fit(): void;
  capturePng(): Promise<Blob>;
}

/** Everything that belongs to one tab. It exists as long as the tab, also while another tab is active. */
export interface RevitEditor {
  readonly src: string;
  readonly store: RevitDocStore;
  readonly edits: RevitEditsController;
  readonly tools: RevitToolHost;
  /** Canvas of the plan, while it is on screen. */
  canvas(): PlanCanvasHandle | null;
  bindCanvas(canvas: PlanCanvasHandle): Stop;
  model(): HostModelView3DHandle | null;
  bindModel(model: HostModelView3DHandle): Stop;
  /** Image rendered by Revit, shown for views that are neither a plan nor the 3D model. */
  picture(): ShownPicture | null;
  bindPicture(picture: ShownPicture): Stop;
  /** Elements that overlap under the pointer in the plan. */
  readonly alternates: {
    readonly pick: NonNullable<PlanCanvasProps['pickHit']>;
    /** Selects the next overlapping element; null if there is no other. */
    next(): string | null;
  };
  /** Last position and zoom of each drawing, keyed by view id. */
  readonly planViews: Map<string, PlanView | null>;
  /** Fires after every frame of the plan or the 3D model, since the view may have moved. */
  readonly drawn: Notice;
  /** Reads the whole model from Revit again. */
  refresh(): Promise<void>;
  /** Loads the document again after a failure. */
  retry(): void;
}

// Ribbon

/** A command, defined once for its buttons and its keyboard shortcut. */
export interface RibbonItem {
  /** Prefixed with the tab, such as "arch.wall". */
  readonly id: string;
  readonly label: string;
  readonly icon: LucideIcon;
  /**
   * Action of a click: starts a tool or runs a function. Without either, the button is shown but has no
   * function yet.
   */
  readonly tool?: RevitToolSpec;
  readonly run?: (editor: RevitEditor) => void;
  /** Whether the button looks pressed. Defaults to whether its tool is running. */
  readonly isOn?: (editor: RevitEditor) => boolean;
  readonly large?: boolean;
  /** Whether the command changes the model. */
  readonly write?: boolean;
  /** Whether the command changes the model as soon as it runs, without a dialog or another click. */
  readonly editsAtOnce?: boolean;
  readonly needsSelection?: boolean;
  /** Whether the command needs a central model, which only workshared models have. */
  readonly needsCentral?: boolean;
  /** Two capital letters. */
  readonly shortcut?: string;
}

export interface RibbonTab {
  readonly id: string;
  readonly label: string;
  readonly groups: readonly { readonly label: string; readonly items: readonly RibbonItem[] }[];
  /** Whether the tab is shown only while it applies. */
  readonly contextual?: boolean;
}

// Tools

/** Revit view in which the running tool draws. */
export interface RevitTargetView {
  readonly id: number;
  /** 100 for 1:100. */
  readonly scale: number;
  readonly sheet: { readonly number: string; readonly name: string | null } | null;
}

/**
 * Connects a tool to its tab. The tool can only access the values of its `Source`. After it has ended, calls
 * to its context have no effect, so late responses from Revit do no harm.
 */
export interface RevitToolContext<Source extends ValueSource = never> extends ToolContext {
  readonly store: RevitDocStore;
  readonly edits: RevitEditsController;
  /** Null if the active view has no plan in Revit. */
  targetView(): RevitTargetView | null;
  /** Null once the tool has ended, so that it can't change the settings of the next tool. */
  placement(): RevitPlacementState<Source> | null;
}

export interface RevitTool extends DrawingTool<RevitDocState> {
  command?(id: RevitToolCommand): void;
  pressed?(id: RevitToolCommand): boolean | undefined;
}

export interface RevitDialogTool extends RevitTool {
  ok(): void;
}

/** Settings offered for the next elements of a tool, and where they appear. */
export interface RevitToolSettings {
  /** Name of the elements in the Properties palette, such as "Walls". Defaults to the name of their type. */
  readonly elements?: string;
  /** Shown instead of a type by tools without types. */
  readonly fixedType?: { readonly family: string; readonly type: string };
  /** Initial values. */
  readonly values?: ValuesFor;
  /** Returns the values that change with the selected type. */
  readonly sizes?: (sizes: RevitTypeSizes) => PlacementValues;
  /** Rows in the Properties palette. */
  readonly rows?: readonly RevitPlacementRowGroup[];
  /** Fields in the Options Bar. */
  readonly options?: (context: OptionContext) => readonly ToolOption[];
  /** Loads the lists that the options offer from the document. */
  readonly lists?: (edits: RevitEditsController) => Promise<OptionLists>;
  /** Groups added to the ribbon while the tool runs. */
  readonly groups?: RibbonTab['groups'];
  /** Groups added to the ribbon beside the sketch tools. */
  readonly sketchGroups?: RibbonTab['groups'];
}

/** Props of a tool's dialog, which edits the settings for the next elements. */
export interface RevitToolDialogProps<Source extends ValueSource = never> {
  readonly values: PlacementValues<Source>;
  set(changes: PlacementValues<Source>): void;
}

/** Properties of a tool, without the function that creates it. */
export interface RevitToolTraits extends Omit<ToolSpec<RevitDocState>, 'create'> {
  /** Kinds of views in which the tool can start. */
  readonly views: readonly RevitOpenView['kind'][];
  /** Whether the tool creates elements. */
  readonly creates: boolean;
  /** Minimum phase of the Revit bridge; defaults to 3. */
  readonly phase?: number;
  readonly structural?: boolean;
  readonly settings?: RevitToolSettings;
  /** Kind of sketch, for tools that create elements from one. */
  readonly sketch?: RevitSketchKind;
  readonly categories?: readonly RevitTypeSource[];
  readonly mep?: 'Duct' | 'Pipe' | 'CableTray' | 'Conduit';
  /** Whether the new elements are visible in their view only. */
  readonly annotates?: boolean;
  readonly tags?: 'room' | 'space';
  readonly dimension?: 'aligned' | 'linear';
}

/** A tool with a dialog must also define what its OK button does. */
export type RevitToolSpec = RevitToolTraits &
  (
    | { readonly Dialog?: undefined; create(context: RevitToolContext, spec: RevitToolSpec): RevitTool }
    | {
        /** Replaces the hints of the tool with a `ToolCard` over the view. */
        readonly Dialog: ComponentType<RevitToolDialogProps>;
        create(context: RevitToolContext, spec: RevitToolSpec): RevitDialogTool;
      }
  );

// Properties of the elements that the running tool places

export interface RevitPlacementRowContext {
  /** Sorted by elevation, lowest first. */
  readonly levels: readonly RevitRowLevel[];
  /** Duct or pipe systems, while a tool for ducts or pipes is running. */
  readonly systems: readonly RevitNamed[];
  /** Level of the active view. */
  readonly level: RevitRowLevel | null;
  readonly view: RevitNamed | null;
  /** Name of the view's phase. */
  readonly phase: string;
}

export interface RevitRowLevel extends RevitNamed {
  readonly elevation: number;
}

export interface RevitPlacementRow {
  /** Key of the placement value. Read-only rows have keys of their own. */
  readonly key: string;
  readonly name: string;
  readonly kind: 'mm' | 'deg' | 'text' | 'yesno' | 'select' | 'readonly';
  readonly options?: (context: RevitPlacementRowContext) => readonly RevitNamed[];
  readonly when?: (placement: RevitPlacementState) => boolean;
  readonly display?: (placement: RevitPlacementState, context: RevitPlacementRowContext) => string;
}

export interface RevitPlacementRowGroup {
  readonly label: string;
  readonly rows: readonly RevitPlacementRow[];
}

// Panels around the drawing

/** A panel of the dock. */
export interface RevitPalette {
  readonly id: string;
  readonly title: string;
  readonly Component: ComponentType;
}
