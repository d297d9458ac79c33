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
import type { HostModelView3DHandle } from '../../models/live/hostViewTypes';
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
 * How the parts of the Revit editor see each other. Lengths are metres and angles degrees. Elements go by
 * Revit's ids: as texts in here, as numbers in whatever is sent to Revit.
 */

type Ids = readonly string[];
type Fields = Readonly<Record<string, unknown>>;
type Point3 = readonly [x: number, y: number, z: number];

// What Revit tells of a document

export interface RevitBridgeStatus {
  /** What its bridge can do: 1 only shows, 2 edits, 3 to 5 place more and more kinds of elements. */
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
  /** Such as "FloorPlan", "CeilingPlan" or "ThreeD". */
  readonly type: string;
  readonly level_id: number | null;
  readonly is_template: boolean;
  readonly scale?: number | null;
  readonly discipline?: string | null;
  readonly detail_level?: string | null;
  readonly view_family?: string | null;
  /** Of a sheet: its own number and name. */
  readonly sheet?: { readonly number: string; readonly name: string | null } | null;
  /** The sheet that the view is placed on. */
  readonly placed_on?: { readonly sheet_number: string; readonly sheet_name: string | null } | null;
}

export interface RevitCategory {
  readonly builtin: string;
  readonly name: string;
  /** "Model" for those of the building itself. */
  readonly type?: string;
  readonly count?: number;
}

/** A type of element as Revit lists it. */
export interface RevitTypeRecord {
  readonly id: number;
  readonly name: string;
  readonly family: string | null;
  readonly category: { readonly builtin: string; readonly name: string } | null;
  readonly dims?: RevitTypeSizes | null;
  readonly shape?: string | null;
  /** How its family is placed, such as "OneLevelBased" or "FaceBased". */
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

/** A phase, a workset, a line style, a system … */
export interface RevitNamed {
  readonly id: number;
  readonly name: string;
}

export type RevitParameters = Readonly<Record<string, RevitParameter>>;

// Edits

export type RevitValue = number | string | { readonly id: number };

/** A change of elements that are there; `edits` makes an operation of it. */
export type RevitEditSpec =
  | {
      readonly type: 'set';
      /** Of the parameter, such as "ALL_MODEL_MARK". */
      readonly key: string;
      readonly name?: string;
      readonly value: RevitValue;
      /** Shown until Revit has answered. */
      readonly display?: string;
    }
  | {
      readonly type: 'type';
      readonly typeId: number;
      readonly typeName: string;
      readonly family?: string;
    }
  | { readonly type: 'move'; readonly by: Point3 }
  /** Counter-clockwise, about a vertical axis. */
  | { readonly type: 'rotate'; readonly angleDeg: number; readonly origin: Point3 }
  | { readonly type: 'pin'; readonly pinned: boolean }
  | { readonly type: 'workset'; readonly id: number; readonly name?: string }
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'delete'; readonly cascade: 'refuse' | 'allow' };

/** New elements, as a placement tool asks for them. It is never changed once it was handed over. */
export interface RevitCreateSpec {
  readonly type: 'create';
  /** A fresh UUID. */
  readonly key: string;
  readonly label: string;
  /** The `tool` of its `RevitToolSpec`. */
  readonly tool: string;
  readonly story: number;
  /** Their `data` may hold `RevitOpRef`s and `RevitPlacementRef`s. */
  readonly ops: readonly RevitCreateOp[];
  /** Keys of the operations whose elements count as placed, and not fittings and the like. */
  readonly primary: Ids;
  /** Drawn until the new elements arrive. */
  readonly ghost: readonly PreviewShape[];
  /** Elements that it is placed on or joined to. */
  readonly dependsOn: Ids;
  /** The view it is made in; without it, the one that is shown. Null for none. */
  readonly viewId?: number | null;
  /** It belongs to its view alone. */
  readonly annotation?: boolean;
}

/** In the data of an operation: an element that an earlier placement of this tab made. */
export interface RevitPlacementRef {
  /** The key of its operation. */
  readonly $created: string;
  readonly index: number;
}

export interface RevitCreateResult {
  /** All that most tools ask; `outcome` tells the rest. */
  readonly status: PlacementStatus;
  /** By the key of the operation. */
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
 * The only way by which the editor changes the model. Nothing here rejects but the look-ups: whatever goes
 * wrong has been told to the user. `ids` are the selection when they are left out.
 */
export interface RevitEditsController {
  runEdit(edit: RevitEditSpec, ids?: Ids): Promise<RevitOutcome>;
  /** Asks first where many would go. */
  deleteSelection(ids?: Ids): void;
  rotateSelection(angleDeg: number, ids?: Ids): Promise<void>;
  /** `onRetry` sends it again, under another key, when the user takes up the offer to; else that happens unheard. */
  runCreate(spec: RevitCreateSpec, onRetry?: (key: string) => void): Promise<RevitCreateResult>;
  /** Both are done once Revit has told of it. */
  undo(): Promise<RevitOutcome>;
  redo(): Promise<RevitOutcome>;
  /** Without `sync`, a workshared model is synchronized and any other is saved. */
  save(sync?: boolean): Promise<RevitOutcome>;
  /** One of the edits that wait, or all. */
  applyPending(id?: string): Promise<void>;
  discardPending(id?: string): void;
  workshared(): boolean;

  /** Answers whether Revit told of them. */
  refreshDetails(ids: Ids): Promise<boolean>;
  /** Those of the type, overlaid by those of the element. */
  readParameters(ids: Ids, keys: readonly string[]): Promise<ReadonlyMap<string, RevitParameters>>;
  /** Rejects when Revit can't tell. */
  lookup(what: RevitLookupOp['what'], category?: string): Promise<readonly RevitNamed[]>;
  /** Of a category, or of a class of types as "class:TextNoteType". Rejects when Revit can't tell. */
  loadTypes(key: string): Promise<readonly RevitTypeRecord[]>;
  loadPlaceableTypes(keys: readonly string[]): Promise<readonly RevitTypeRecord[]>;
  /** Rejects when Revit can't tell. */
  revisions(): Promise<readonly (RevitNamed & { readonly sequence: number | null })[]>;
  /** What an operation of an earlier placement made. */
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

// What the editor knows

/** "plan:<story>" is a story's own plan, "planview:<view>" one of its others, "view:<view>" a picture. */
export interface RevitOpenView {
  readonly id: string;
  readonly kind: 'plan' | 'ceiling' | '3d' | 'image';
  readonly story: number | null;
  readonly title: string;
  readonly viewId?: number;
  readonly viewType?: string;
}

/** The plan of a "planview:" view. */
export interface RevitShownPlan {
  readonly status: 'loading' | 'ready' | 'none' | 'failed';
  readonly elements: readonly PlanElement[];
  readonly viewId: number | null;
  readonly viewName: string | null;
  readonly cutHeight: number | null;
  readonly scale: number | null;
  readonly sheet: PlanStory['viewSheet'] | null;
  readonly revision: string | null;
  /** Why there is no plan, or why it is an earlier one. */
  readonly message?: string;
}

/** What is hidden in this tab alone, in one of its views. */
export interface RevitViewOverrides {
  readonly hidden: Ids;
  /** With it, nothing else is shown. */
  readonly isolated: Ids | null;
  /** Hidden elements are shown, and marked. */
  readonly reveal: boolean;
}

export interface RevitViewControls {
  readonly visualStyle: 'wireframe' | 'hidden_line' | 'shaded';
  readonly detailLevel: 'Coarse' | 'Medium' | 'Fine';
}

/** Stands for elements that Revit is still making. */
export interface RevitGhost extends EditGhost {
  readonly key: string;
  /** Null until Revit has answered. */
  readonly created: Ids | null;
  /** The revision in which they are there. */
  readonly until: string | null;
}

/** In the plan: turned about its origin by so many degrees, then moved. */
export interface RevitMove {
  readonly dx: number;
  readonly dy: number;
  readonly turn?: number;
}

/** Edits as they are drawn until Revit has confirmed them; `optimisticElements` adds those that wait. */
export interface RevitOptimisticState {
  readonly hidden: ReadonlySet<string>;
  readonly moved: ReadonlyMap<string, RevitMove>;
  readonly params: ReadonlyMap<string, RevitParameters>;
  /** The revision that shows what is hidden or moved. */
  readonly untilRevision: string | null;
  readonly added: ReadonlyMap<string, RevitGhost>;
}

export interface RevitHistoryEntry {
  /** ISO 8601. */
  readonly t: string;
  /** "editor" for what this tab asked for, the others for what was seen. */
  readonly source: 'editor' | 'agent' | 'revit';
  readonly kind:
    | ('ops' | 'save' | 'doc-changed' | 'undo' | 'redo' | 'saved' | 'synced')
    /** As the journal has them. */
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
  /** From a log that several models shared, so it may be another's. */
  readonly unattributed?: boolean;
}

/** A dialog over the view, with what it needs. */
export type RevitDialog =
  /** Of one command, which brings it along. */
  | { readonly kind: 'own'; readonly Dialog: ComponentType<RevitDialogProps> }
  | RevitPrompt
  | RevitSheetQuestion;

export interface RevitDialogProps {
  /** False while it fades. */
  readonly isOpen: boolean;
  onClose(): void;
}

/** Asks before an annotation goes onto a sheet. */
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

/** A type that the running tool can place. */
export interface RevitPlaceableType {
  readonly id: number;
  readonly name: string;
  readonly family: string | null;
  /** Its built-in name. */
  readonly category: string | null;
  readonly categoryName: string | null;
  readonly dims: RevitTypeSizes | null;
  readonly shape: 'rect' | 'round' | 'oval' | null;
  readonly placement: string | null;
  readonly isDefault: boolean;
}

export type PlacementValue = string | number | boolean | null;

/** What the next elements of a tool start from. */
export interface RevitPlacementState<Source extends ValueSource = PlacementKind> {
  readonly tool: string;
  /** Categories, or classes as "class:TextNoteType", whose types the tool offers. */
  readonly categories: readonly string[];
  readonly type: RevitPlaceableType | null;
  /** Absent once Revit has listed the types, or when there are none to list. */
  readonly typeList?: 'reading' | 'failed';
  /** In capitals by Revit's parameters, otherwise the tool's own settings. */
  readonly values: PlacementValues<Source>;
  /** The values that the tool proposed when it started. Those that still hold were not chosen by the user. */
  readonly proposed?: PlacementValues<Source>;
}

export interface SketchLine {
  readonly id: string;
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  readonly slope?: boolean;
  readonly angle?: number;
  /** The wall whose face it follows. */
  readonly wall?: string;
}

export interface RevitSketch {
  readonly label: string;
  /** A path, and no outline. */
  readonly open: boolean;
  /** Its lines may define slopes. */
  readonly slopes: boolean;
  readonly mode: 'line' | 'rect' | 'polygon' | 'pickWalls' | 'pickLines' | 'select';
  readonly segments: readonly SketchLine[];
  readonly selected: string | null;
  readonly problem: string | null;
}

/** A text note that is being typed on the plan. */
export interface TextEditState {
  readonly mode: 'new' | 'edit';
  /** The upper left corner. */
  readonly at: PlanPoint;
  /** On paper; null for a note that never wraps. */
  readonly widthMm: number | null;
  readonly value: string;
  readonly viewId: number;
  readonly story: number;
  /** The one in which it was begun, as it is open here. */
  readonly view: RevitOpenView;
  /** Of the note that is edited. */
  readonly id?: string;
  readonly original?: string;
  readonly sizeMm?: number;
  readonly align?: PlanAnnotation['align'];
  /** What the arrow of a new note points at. */
  readonly leader?: PlanPoint;
  /** As Revit has refused it. */
  readonly refused?: RevitCreateSpec;
}

export interface RevitDocState {
  /** The document's path, or the web address of a plan. */
  readonly src: string;
  readonly phase: 'loading' | 'ready' | 'blocked' | 'error';
  readonly plan: PlanDocument | null;
  readonly prepared: PrepareResult | null;
  readonly error: string | null;
  /** The last five. */
  readonly progressLines: readonly string[];
  /** Until all levels have been read. */
  readonly levelProgress: RevitPatch['progress'] | null;
  readonly refreshing: boolean;
  /** Why the last reading brought nothing newer than the plan on screen; null if it did. */
  readonly unread: string | null;

  readonly status: RevitBridgeStatus | null;
  readonly levels: readonly RevitLevel[];
  readonly views: readonly RevitViewRecord[];
  readonly categories: readonly RevitCategory[];
  readonly catalogLoaded: boolean;

  /** Null for an element that Revit does not know. */
  readonly details: ReadonlyMap<string, RevitElementDetails | null>;
  /** At which each was read. */
  readonly detailsRevision: ReadonlyMap<string, string | null>;
  readonly detailsStale: ReadonlySet<string>;
  readonly detailsLoading: boolean;
  /** Counts up when some have to be read again. */
  readonly detailsVersion: number;

  readonly openViews: readonly RevitOpenView[];
  readonly activeViewId: string | null;
  /** By the ids of open views. */
  readonly viewPlans: ReadonlyMap<string, RevitShownPlan>;
  readonly viewOverrides: ReadonlyMap<string, RevitViewOverrides>;
  readonly viewControls: ReadonlyMap<string, RevitViewControls>;
  /** Counts the plans that have taken the place of an earlier one. */
  readonly planRefreshes: number;

  /** In the order in which they were picked. */
  readonly selected: Ids;
  readonly hovered: string | null;
  /** Dragging draws a box that selects. */
  readonly areaSelect: boolean;

  readonly ribbonTab: string;
  readonly tool: string | null;
  readonly toolUi: ToolUiState | null;
  readonly placement: RevitPlacementState | null;
  readonly placementByTool: ReadonlyMap<string, RevitPlacementState>;
  readonly lastPlaced: Ids;
  readonly sketch: RevitSketch | null;
  readonly textEdit: TextEditState | null;

  /** The first is open; the others wait until it is closed. */
  readonly dialogs: readonly RevitDialog[];

  /** How many edits, undos and saves Revit has not answered. */
  readonly inflight: number;
  /** 0 while there are none. */
  readonly inflightSince: number;
  /** The elements of those edits. */
  readonly inflightIds: Ids;
  readonly inflightCreates: number;
  /** Those that wait; `edits` keeps them. */
  readonly pendingOps: readonly RevitPendingOp[];
  readonly optimistic: RevitOptimisticState;
  /** The newest last. */
  readonly history: readonly RevitHistoryEntry[];
  readonly historyLoaded: boolean;

  readonly live: RevitLiveState | null;
  readonly agentBusy: boolean;
  /** The newest that this tab has seen. */
  readonly revision: string | null;
  readonly lastSaved: { readonly at: number; readonly kind: 'saved' | 'synced' } | null;
  /** What a dialog in Revit says that keeps it from answering. */
  readonly hostDialog: string | null;

  readonly modelReady: boolean;
  /** The 3D model has to be exported anew. */
  readonly stale3d: boolean;
  /** There are changes that it can be patched with. */
  readonly pending3d: boolean;
  readonly editCount: number;
  /** 0 when the 3D model should follow at once. */
  readonly lastEditAt: number;
  readonly modelRefresh: number;
}

type Change<Value> = Partial<Value> | ((value: Value) => Partial<Value>);

/** Each changes the state in one step. */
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
  /** A newer plan has taken the place of the last. What was known of the elements is as old as that was. */
  noteReplaced(): void;

  /** All that Revit tells of these elements. */
  setDetails(records: RevitDocState['details'], revision?: string | null): void;
  /** Some of it, as it is after an edit. */
  mergeDetails(
    records: ReadonlyMap<string, Partial<RevitElementDetails> | null>,
    revision?: string | null,
  ): void;
  /** Null for all. */
  staleDetails(ids: Ids | null, revision: string | null): void;
  dropDetails(ids: Ids): void;
  setDetailsLoading(isLoading: boolean): void;

  /** Opens it, or brings it to the front. */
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
  /** Null ends it, with all that belongs to it. */
  setTool(tool: string | null): void;
  setToolUi(toolUi: ToolUiState | null): void;
  setLastPlaced(ids: Ids): void;
  setPlacement(placement: RevitPlacementState | null): void;
  updatePlacement(change: Change<RevitPlacementState>): void;
  setSketch(sketch: RevitSketch | null): void;
  updateSketch(change: Change<RevitSketch>): void;
  setTextEdit(note: TextEditState | null): void;
  updateTextEdit(change: Change<TextEditState>): void;

  /** Once no other is open: what somebody has typed there stays. */
  openDialog(dialog: RevitDialog): void;
  closeDialog(dialog: RevitDialog): void;

  beginOp(ids?: Ids): void;
  endOp(ids?: Ids): void;
  beginCreate(): void;
  endCreate(): void;
  addGhost(ghost: RevitGhost): void;
  settleGhost(key: string, created: Ids, until: string | null): void;
  dropGhost(key: string): void;
  setOptimistic(fields: Partial<RevitOptimisticState>): void;
  /** Of these elements, or of all; ghosts stay. */
  clearOptimistic(ids?: Ids): void;
  setPendingOps(ops: readonly RevitPendingOp[]): void;

  setRevision(revision: string): void;
  setHistory(entries: readonly RevitHistoryEntry[]): void;
  appendHistory(entry: RevitHistoryEntry): void;
  noteEvent(event: RevitEvent): void;
  noteSaved(kind: 'saved' | 'synced', at: number): void;
  setLive(live: RevitLiveState): void;
  setHostDialog(text: string | null): void;

  setModelReady(isReady: boolean): void;
  /** What has changed until now is on its way into the 3D model. */
  beginModelPatch(): void;
  markStale3d(): void;
  bumpModelRefresh(): void;
}

export type RevitDocStore = ReadonlyStore<RevitDocState & RevitDocActions>;

/** Runs the tools of a tab, one at a time; it is started with a `RevitToolSpec`. */
export type RevitToolHost = Omit<DrawingToolSession<RevitDocState>, 'command' | 'pressed'> & {
  command(id: RevitToolCommand): void;
  /** Undefined for a command that is not the running tool's. */
  pressed(id: RevitToolCommand): boolean | undefined;
};

export interface ShownPicture {
  fit(): void;
  capturePng(): Promise<Blob>;
}

/** All that belongs to one tab: it lives as long as the tab, also while another tab is shown. */
export interface RevitEditor {
  readonly src: string;
  readonly store: RevitDocStore;
  readonly edits: RevitEditsController;
  readonly tools: RevitToolHost;
  /** The plan, while it is on screen. */
  canvas(): PlanCanvasHandle | null;
  bindCanvas(canvas: PlanCanvasHandle): Stop;
  model(): HostModelView3DHandle | null;
  bindModel(model: HostModelView3DHandle): Stop;
  /** What Revit has drawn of a view that is no plan and no model. */
  picture(): ShownPicture | null;
  bindPicture(picture: ShownPicture): Stop;
  /** Of what lies under the pointer in the plan. */
  readonly alternates: {
    readonly pick: NonNullable<PlanCanvasProps['pickHit']>;
    /** Goes on to the next of them; null when there is nothing else. */
    next(): string | null;
  };
  /** Where each drawing was when it was shown last, by the id of its view. */
  readonly planViews: Map<string, PlanView | null>;
  /** After every frame of the plan or the model: it may have been moved or zoomed. */
  readonly drawn: Notice;
  /** Reads the whole model from Revit again. */
  refresh(): Promise<void>;
  /** Loads again after a failure. */
  retry(): void;
}

// Ribbon

/** One record a command: its buttons and keys read it. */
export interface RibbonItem {
  /** With its tab in front, as "arch.wall". */
  readonly id: string;
  readonly label: string;
  readonly icon: LucideIcon;
  /** What a click starts, or does. Without either, the item is shown, and is still to come. */
  readonly tool?: RevitToolSpec;
  readonly run?: (editor: RevitEditor) => void;
  /** Whether it looks pressed; without it, while its tool runs. */
  readonly isOn?: (editor: RevitEditor) => boolean;
  readonly large?: boolean;
  /** It changes the model. */
  readonly write?: boolean;
  readonly needsSelection?: boolean;
  /** It is about the central model, which only workshared models have. */
  readonly needsCentral?: boolean;
  /** Two capital letters. */
  readonly shortcut?: string;
}

export interface RibbonTab {
  readonly id: string;
  readonly label: string;
  readonly groups: readonly { readonly label: string; readonly items: readonly RibbonItem[] }[];
  /** Shown only while it applies. */
  readonly contextual?: boolean;
}

// Tools

/** The Revit view that the running tool draws in. */
export interface RevitTargetView {
  readonly id: number;
  /** 100 for 1:100. */
  readonly scale: number;
  readonly sheet: { readonly number: string; readonly name: string | null } | null;
}

/**
 * A tool reads and sets the values of its `Source` alone, and none without one. Once it has ended, its context
 * publishes, notes and ends nothing, whatever Revit still answers.
 */
export interface RevitToolContext<Source extends ValueSource = never> extends ToolContext {
  readonly store: RevitDocStore;
  readonly edits: RevitEditsController;
  /** Null where no plan view of Revit is shown. */
  targetView(): RevitTargetView | null;
  /** Null once the tool has ended, so that nothing is written into that of another. */
  placement(): RevitPlacementState<Source> | null;
}

export interface RevitTool extends DrawingTool<RevitDocState> {
  command?(id: RevitToolCommand): void;
  pressed?(id: RevitToolCommand): boolean | undefined;
}

export interface RevitDialogTool extends RevitTool {
  ok(): void;
}

/** What can be set up for the next elements of a tool, and where. */
export interface RevitToolSettings {
  /** As the Properties call them, such as "Walls"; without it, by their type. */
  readonly elements?: string;
  /** Shown in place of a type, by a tool that has none. */
  readonly fixedType?: { readonly family: string; readonly type: string };
  /** What they begin with. */
  readonly values?: ValuesFor;
  /** What of it another type changes. */
  readonly sizes?: (sizes: RevitTypeSizes) => PlacementValues;
  /** In the Properties. */
  readonly rows?: readonly RevitPlacementRowGroup[];
  /** In the Options Bar. */
  readonly options?: (context: OptionContext) => readonly ToolOption[];
  /** Reads what the options offer of the document. */
  readonly lists?: (edits: RevitEditsController) => Promise<OptionLists>;
  /** In the ribbon, while the tool runs. */
  readonly groups?: RibbonTab['groups'];
  /** In the ribbon, beside what draws the sketch. */
  readonly sketchGroups?: RibbonTab['groups'];
}

/** What the next elements of the running tool begin with. */
export interface RevitToolDialogProps<Source extends ValueSource = never> {
  readonly values: PlacementValues<Source>;
  set(changes: PlacementValues<Source>): void;
}

/** All of a tool but how it is made. */
export interface RevitToolTraits extends Omit<ToolSpec<RevitDocState>, 'create'> {
  /** The kinds of views that it can start in. */
  readonly views: readonly RevitOpenView['kind'][];
  /** It makes new elements. */
  readonly creates: boolean;
  /** What Revit's bridge has to be able to do; 3 when absent. */
  readonly phase?: number;
  readonly structural?: boolean;
  readonly settings?: RevitToolSettings;
  /** It makes something of a sketch. */
  readonly sketch?: RevitSketchKind;
  /** Whose types it offers; see `RevitPlacementState`. */
  readonly categories?: readonly string[];
  readonly mep?: 'Duct' | 'Pipe' | 'CableTray' | 'Conduit';
  /** What it makes belongs to a view alone. */
  readonly annotates?: boolean;
  readonly tags?: 'room' | 'space';
  readonly dimension?: 'aligned' | 'linear';
}

/** Whoever has a dialog says what its OK does. */
export type RevitToolSpec = RevitToolTraits &
  (
    | { readonly Dialog?: undefined; create(context: RevitToolContext, spec: RevitToolSpec): RevitTool }
    | {
        /** Says what it wants in place of its hints, as a `ToolCard` over the view. */
        readonly Dialog: ComponentType<RevitToolDialogProps>;
        create(context: RevitToolContext, spec: RevitToolSpec): RevitDialogTool;
      }
  );

// Properties of what the running tool places

export interface RevitPlacementRowContext {
  /** The lowest first. */
  readonly levels: readonly RevitRowLevel[];
  /** Those of ducts or pipes, while such a tool runs. */
  readonly systems: readonly RevitNamed[];
  /** Of the story that is shown. */
  readonly level: RevitRowLevel | null;
  readonly view: RevitNamed | null;
}

export interface RevitRowLevel extends RevitNamed {
  readonly elevation: number;
}

export interface RevitPlacementRow {
  /** Of the placement's value; rows that only show something have keys of their own. */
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

// What surrounds the drawing

/** A panel of the dock. */
export interface RevitPalette {
  readonly id: string;
  readonly title: string;
  readonly Component: ComponentType;
}
