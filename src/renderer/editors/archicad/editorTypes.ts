import type { ComponentType } from 'react';
import type { FieldsByType } from '../../../shared/cad/archicad/elementFields';
import type {
  ArchicadLiveEvent,
  ArchicadLiveState,
  ArchicadPlanPatch,
} from '../../../shared/cad/archicad/link';
import type {
  ArchicadOp,
  ArchicadOpsResult,
  ArchicadUndoState,
  CreatedType,
  KindWithoutIds,
  OpPoint,
  OpRotation,
} from '../../../shared/cad/archicad/operations';
import type { ArchicadPluginFeature } from '../../../shared/cad/archicad/plugin';
import type {
  PlanDocument,
  PlanElement,
  PlanPoint,
  ViewDatabase,
  ViewDrawing,
} from '../../../shared/cad/plan';
import type { Notice, Stop } from '../../../shared/lifecycle';
import type { PrepareResult } from '../../../shared/records/models';
import type { KeyChord } from '../../kit/commands/command';
import type { ReadonlyStore } from '../../kit/readonlyStore';
import type { HostModelView3DHandle } from '../../models/live/hostViewTypes';
import type { PlanCanvasHandle } from '../../plans/canvas/planCanvasTypes';
import type { PlanPointer } from '../../plans/planTypes';
import type { SnapPrefs } from '../../plans/snap/snapTypes';
import type { DrawingToolSession } from '../../plans/tools/DrawingToolSession';
import type { EditGhost as DrawnGhost, PreviewShape } from '../../plans/tools/previewShapes';
import type { DrawingTool, ToolContext, ToolSpec, ToolUiState } from '../../plans/tools/toolTypes';
import type { WaitingEdit } from '../kit/edits/EditQueue';
import type { EditOutcome, PlacementStatus } from '../kit/edits/outcome';
import type { EditorIcon } from './chrome/icons/drawIcon';
import type { CommandId } from './commands/table';
import type { SharedDialog } from './dialogs/table';
import type { AreaSelection } from './picking/areaSelection';

/**
 * How the parts of the Archicad editor see each other. Plan coordinates are metres and angles radians,
 * counter-clockwise; elements go by their GUIDs.
 */

type Ids = readonly string[];
type Fields = Readonly<Record<string, unknown>>;

// Edits

/** What only the editor has to know of an edit. The core never gets it. */
interface EditNotes {
  /** In place of what such edits are called. */
  readonly label?: string;
  /** What the property, the class or the category that it sets is called, for the label. */
  readonly named?: string;
  /** The selection stays on what was copied or turned. */
  readonly keepSelection?: boolean;
}

type WithOptionalIds<Op> = Op extends { readonly ids: Ids } ? Omit<Op, 'ids'> & { readonly ids?: Ids } : Op;

/** Operations that aren't for elements need a label: "Change 2 elements" would be wrong. These have one. */
type NeedsLabel = Exclude<KindWithoutIds, 'ac.ungroup' | `ac.nav.${string}`>;

/** One of several changes in a step, whose label is enough for all of them. */
export type EditStep =
  /** Without `ids` it is for the selection, or for those that `runEdit` is given. */
  | (WithOptionalIds<ArchicadOp> & EditNotes)
  /** Sets fields of each element by its type. */
  | {
      readonly op: 'modify';
      readonly fields: FieldsByType;
      readonly label?: string;
      /** As of a creation. */
      readonly isKept?: boolean;
    }
  /** Several in one step. */
  | { readonly op: 'batch'; readonly specs: readonly EditStep[]; readonly label?: string }
  | CreateSpec;

/** A change as tools, palettes and dialogs ask for it: any operation of the core, or one of those made of some. */
export type EditSpec =
  | Exclude<EditStep, { readonly op: NeedsLabel }>
  | (Extract<EditStep, { readonly op: NeedsLabel }> & { readonly label: string });

export type EditSpecOf<Op extends EditSpec['op']> = Extract<EditSpec, { readonly op: Op }>;

export interface CreateSpec {
  readonly op: 'create';
  /** A fresh UUID. */
  readonly key: string;
  readonly label: string;
  readonly kind: CreatedType;
  readonly items: readonly Fields[];
  readonly hostIds?: Ids;
  readonly story: number;
  /** Drawn until the new elements arrive. */
  readonly ghost: readonly PreviewShape[];
  /** Whoever asks for it still has what was entered, and sends it again should Archicad not take it now. */
  readonly isKept?: boolean;
  /** Run after it, in the same step. */
  readonly then?: readonly ArchicadOp[];
}

/** An edit that waits until the agent has finished. */
export interface PendingEdit extends WaitingEdit {
  readonly spec: EditSpec;
  readonly ids: Ids;
  /** The worksheet that it is for; null for the project. */
  readonly databaseId: string | null;
  /** What it was made on: whatever the agent changes since must not be overwritten without a word. */
  readonly revision: string | null;
  /** What its elements were like then, for when nobody knows the revision any more. */
  readonly digest?: number | null;
}

/** Stands for elements that Archicad is still making. */
export interface EditGhost extends DrawnGhost {
  readonly key: string;
  /** Null until Archicad has answered. */
  readonly created: Ids | null;
}

/** Elements that are drawn where an edit puts them, until Archicad's patch arrives. */
export type MovedState = { readonly ids: Ids; readonly until: number } & (
  | { readonly by: OpPoint }
  | { readonly offsets: ReadonlyMap<string, OpPoint> }
  | { readonly rotate: OpRotation }
  | { readonly mirror: readonly [OpPoint, OpPoint] }
);

export type ArchicadOutcome = EditOutcome<ArchicadOpsResult>;

export interface CreateResult {
  /** All that most tools ask; `outcome` tells the rest. */
  readonly status: PlacementStatus;
  /** In the order of the items, null for one that Archicad did not make. */
  readonly created: readonly (string | null)[];
  readonly outcome: ArchicadOutcome;
}

/** The only way by which the editor changes the project. */
export interface ArchicadEdits {
  /**
   * Of the selection, unless `ids` are given. Without `databaseId` it goes to the worksheet that is shown; null
   * means the project.
   */
  runEdit(spec: EditSpec, ids?: Ids, databaseId?: string | null): Promise<ArchicadOutcome>;
  runCreate(spec: CreateSpec, databaseId?: string | null): Promise<CreateResult>;
  /** Asks first. */
  deleteSelection(): void;
  undo(force?: boolean): Promise<ArchicadOutcome>;
  redo(): Promise<ArchicadOutcome>;
  save(): Promise<EditOutcome>;
  applyPending(): Promise<void>;
  discardPending(): void;
}

// What the editor knows

export type EditorView =
  | { readonly id: string; readonly kind: 'plan'; readonly title: string; readonly story: number }
  | { readonly id: '3d'; readonly kind: '3d'; readonly title: string }
  | {
      readonly id: string;
      readonly kind: 'database';
      readonly title: string;
      readonly databaseId: string;
      /** As Archicad names it: "Section", "Worksheet", "Layout" … */
      readonly dbKind: string;
      readonly navItemId?: string;
      readonly titleRow?: string;
    };

/** What commands ask of a view. */
export type ViewKind = 'plan' | '3d' | 'worksheet' | 'layout' | 'other';

export interface DatabaseViewState {
  readonly status: 'loading' | 'ready' | 'error';
  /** The last one read stays while another is on its way, or did not come. */
  readonly view?: ViewDrawing;
  /** Why there is none, or only the last one. */
  readonly message?: string;
  readonly stale?: boolean;
}

export interface NavigatorItem {
  readonly id: string;
  readonly type: string;
  readonly name: string;
  readonly uiId: string;
  readonly prefix: string;
  /** What it shows, for an entry of the View Map. */
  readonly sourceId: string | null;
  /** Of worksheets and details: not placed by a marker. Null when Archicad does not say. */
  readonly isIndependent: boolean | null;
  readonly children: readonly NavigatorItem[];
}

export type NavigatorMapId = 'ProjectMap' | 'PublicViewMap' | 'LayoutBook' | 'PublisherSets';

export interface NavTreeState {
  readonly status: 'loading' | 'ready' | 'error';
  readonly root?: NavigatorItem;
  readonly message?: string;
}

/** Trees, views and items of the Navigator. What changes the project answers whether Archicad did it. */
export interface EditorNavigator {
  loadTree(map: NavigatorMapId): Promise<void>;
  /** In a tab of the editor. */
  open(item: NavigatorItem): Promise<void>;
  openNewWorksheet(item: Pick<NavigatorItem, 'id' | 'name' | 'uiId'>): Promise<void>;
  databaseOf(
    item: Pick<NavigatorItem, 'id' | 'sourceId'>,
  ): Promise<{ readonly databaseId: string } | { readonly message: string }>;
  rename(item: NavigatorItem, change: { readonly name?: string; readonly id?: string }): Promise<boolean>;
  renameStory(item: NavigatorItem, name: string): Promise<boolean>;
  /** To the View Map. */
  saveView(item: NavigatorItem): Promise<void>;
  /** Asks first. */
  remove(item: NavigatorItem, map: NavigatorMapId): void;
  /** Reads the item's drawing again, if it is open. */
  rebuild(item: NavigatorItem): void;
  rebuildView(view: EditorView): void;
}

/** What of an element lies under the pointer. Contour 0 is its outline, the others are its holes. */
export type EditHit = { readonly id: string } & (
  | { readonly kind: 'vertex'; readonly contour: number; readonly index: number; readonly at: PlanPoint }
  | {
      readonly kind: 'edge';
      readonly contour: number;
      readonly index: number;
      readonly a: PlanPoint;
      readonly b: PlanPoint;
      /** 0 where it is straight. */
      readonly angle: number;
    }
  | {
      readonly kind: 'end';
      readonly which: 'begCoordinate' | 'endCoordinate';
      readonly at: PlanPoint;
      readonly other: PlanPoint;
    }
  | { readonly kind: 'body'; readonly a: PlanPoint; readonly b: PlanPoint }
  | { readonly kind: 'dimLine'; readonly a: PlanPoint; readonly b: PlanPoint; readonly at: PlanPoint }
  | { readonly kind: 'hotspot'; readonly at: PlanPoint }
);

export interface PetPaletteState {
  readonly feature: EditHit;
  readonly seed: PlanPointer;
  /** Ids of commands, row by row; the armed one runs at once. */
  readonly spec: { readonly rows: readonly Ids[]; readonly armed: string | null };
  readonly active: string | null;
}

export interface EditorClipboard {
  readonly ids: Ids;
  /** The centre of what was copied. */
  readonly base: PlanPoint;
  readonly story: number;
  readonly cut: boolean;
  readonly databaseId?: string;
}

export interface ConfirmRequest {
  readonly title: string;
  readonly description: string;
  readonly confirmLabel: string;
  readonly destructive?: boolean;
  readonly onConfirm: () => void | Promise<void>;
}

export interface TextChanges {
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly heightMm?: number;
}

/** A text that is being typed on the plan. */
export interface InPlaceText extends TextChanges {
  readonly at: PlanPoint;
  readonly anchor: string;
  readonly heightMm: number;
  readonly angle: number;
  readonly text: string;
  readonly font?: string;
  readonly justification?: string;
  readonly prompt: string;
  readonly onCommit: (text: string, changes: TextChanges) => void;
  readonly onCancel: () => void;
}

/** The dialog that lies over the editor, and what it is about: the `Dialog` of a command, or a shared one. */
export type OpenDialog = { readonly id: 'command'; readonly command: string } | SharedDialog;

export interface DrawSettings<Name extends string = string> {
  readonly method: string;
  readonly values: SettingValues<Name>;
}

export type CopyMode = 'move' | 'copy' | 'multiple';

export interface ArchicadEditorState {
  /** The project's file, or the web address of a plan. */
  readonly src: string;
  readonly phase: 'loading' | 'ready' | 'blocked' | 'error';
  readonly plan: PlanDocument | null;
  readonly prepared: PrepareResult | null;
  readonly error: string | null;
  /** The last five. */
  readonly refreshing: boolean;
  /** Why the last reading brought nothing newer than the plan on screen; null if it did. */
  readonly unread: string | null;
  /** Elements that are drawn roughly, since Archicad could not give their exact shape yet. */
  readonly pendingPolygons: number;

  readonly openViews: readonly EditorView[];
  readonly activeViewId: string | null;
  readonly databases: ReadonlyMap<string, DatabaseViewState>;
  readonly navigatorMap: NavigatorMapId;
  /** Over the drawing, where there is no room for it beside that. */
  readonly navigatorOpen: boolean;
  readonly navTrees: ReadonlyMap<NavigatorMapId, NavTreeState>;
  /** Counts up when the Navigator's trees have to be read again. */
  readonly navRevision: number;
  /** 100 for 1:100; null for the story's own. */
  readonly windowScale: number | null;
  /** The story that the 3D view shows alone. */
  readonly story3d: number | null;

  readonly tool: 'arrow' | 'marquee';
  /** In the order in which they were picked. */
  readonly selected: Ids;
  readonly selectionSource: 'editor' | 'archicad';
  /** Until then, Archicad's reports about these elements only repeat what the editor selected; null means all. */
  readonly selectionEcho: { readonly ids: Ids | null; readonly until: number } | null;
  readonly hovered: string | null;
  /** In this tab alone. */
  readonly hiddenLayers: readonly number[];

  readonly live: ArchicadLiveState | null;
  readonly lastEvent: ArchicadLiveEvent | null;
  readonly undo: ArchicadUndoState;
  readonly teamwork: boolean;
  /** Counts up when reservations have to be read again. */
  readonly reservationTick: number;

  readonly modelReady: boolean;
  /** Revision that the 3D model on screen was exported at; null where that isn't known. */
  readonly modelRevision: string | null;

  /** Those that wait; `edits` keeps them. */
  readonly pending: readonly PendingEdit[];
  /** Of edits without an answer; an element stands here once for each of them. */
  readonly inflightIds: Ids;
  /** Deleted here and not yet gone in Archicad. */
  readonly hiddenIds: Ids;
  readonly moved: MovedState | null;
  readonly added: ReadonlyMap<string, EditGhost>;
  readonly lastTransform: EditSpec | null;

  readonly modifyTool: string | null;
  readonly drawTool: string | null;
  readonly toolUi: ToolUiState | null;
  readonly drawSettings: Readonly<Record<string, DrawSettings>>;
  /** Archicad's own settings of each tool. */
  readonly toolDefaults: Readonly<Record<string, Fields>>;
  readonly petPalette: PetPaletteState | null;
  readonly wandArmed: boolean;
  readonly inPlaceText: InPlaceText | null;

  /** Endless lines through two points, by story. */
  readonly guides: ReadonlyMap<number, readonly (readonly [PlanPoint, PlanPoint])[]>;
  readonly snapPrefs: SnapPrefs;
  readonly snapGrid: boolean;
  readonly snapGridStep: number;
  readonly showRefLines: boolean;

  readonly clipboard: EditorClipboard | null;
  readonly pickedHole: { readonly id: string; readonly contour: number; readonly at: PlanPoint } | null;
  readonly boxPending: boolean;
  readonly areaDraft: { readonly shape: string; readonly nodes: number } | null;
  readonly quickHeld: boolean;
  /** Elements of a group are selected one by one, here and in Archicad. */
  readonly groupsSuspended: boolean;

  readonly dialog: OpenDialog | null;
  /** What somebody has entered in it, where it keeps that until it is sent or given up; by names of its own. */
  readonly entered: Readonly<Record<string, unknown>>;
  /** Commands whose `Panel` is open beside the drawing; the last one lies in front. */
  readonly panels: readonly string[];
  /** Of these, the one that somebody has just asked for, until it has taken the keyboard. */
  readonly askedPanel: string | null;
  /** Lies over everything else, also over a dialog. */
  readonly confirm: ConfirmRequest | null;
  readonly canvasNotice: { readonly text: string; readonly at: number } | null;
}

/** Each changes the state in one step. */
export interface ArchicadEditorActions {
  startLoading(): void;
  setPlan(plan: PlanDocument, prepared: PrepareResult | null): void;
  setBlocked(prepared: PrepareResult): void;
  setError(message: string, prepared?: PrepareResult | null): void;
  setRefreshing(isRefreshing: boolean): void;
  setUnread(reason: string | null): void;

  applyPatch(patch: ArchicadPlanPatch): void;
  setLive(live: ArchicadLiveState): void;
  noteEvent(event: ArchicadLiveEvent): void;
  setTeamwork(isTeamwork: boolean): void;

  openView(view: EditorView, activate?: boolean): void;
  closeView(id: string): void;
  activateView(id: string): void;
  /** The same views, with other titles. */
  retitleViews(views: readonly EditorView[]): void;
  setDatabase(databaseId: string, state: DatabaseViewState): void;
  setDatabaseList(databases: readonly ViewDatabase[]): void;
  staleDatabases(): void;
  staleDatabase(databaseId: string): void;
  setNavTree(map: NavigatorMapId, tree: NavTreeState): void;
  bumpNavRevision(): void;
  showNavigatorMap(map: NavigatorMapId): void;
  openNavigator(map: NavigatorMapId): void;
  closeNavigator(): void;
  setWindowScale(scale: number): void;
  showStoryIn3d(story: number | null): void;
  bumpReservations(): void;

  pick(id: string | null, additive: boolean): void;
  pickMany(ids: Ids, additive: boolean): void;
  pickHole(hole: ArchicadEditorState['pickedHole']): void;
  hover(id: string | null): void;
  setSelected(ids: Ids, source?: 'editor' | 'archicad'): void;
  /** Null holds against all of Archicad's reports until the next call. */
  holdSelectionEcho(ids: Ids | null): void;
  setSelectionTool(tool: ArchicadEditorState['tool']): void;
  suspendGroups(isSuspended: boolean): void;
  holdQuick(isHeld: boolean): void;
  setBoxPending(isPending: boolean): void;
  setClipboard(clipboard: EditorClipboard): void;
  toggleLayer(index: number): void;
  showAllLayers(): void;
  hide(ids: Ids): void;
  unhide(ids: Ids): void;

  setModelReady(isReady: boolean): void;
  setModelRevision(revision: string | null): void;

  beginOp(ids: Ids): void;
  endOp(ids: Ids): void;
  addGhost(ghost: EditGhost): void;
  settleGhost(key: string, created: Ids): void;
  dropGhost(key: string): void;
  setMoved(moved: MovedState | null): void;
  setPending(edits: readonly PendingEdit[]): void;
  setUndo(undo: ArchicadUndoState): void;
  /** What Repeat does again. */
  setLastTransform(spec: EditSpec): void;

  setModifyTool(id: string | null): void;
  setDrawTool(id: string | null): void;
  setToolUi(toolUi: ToolUiState | null): void;
  setPetPalette(palette: PetPaletteState | null): void;
  armWand(isArmed: boolean): void;
  openInPlaceText(text: InPlaceText): void;
  /** Another one may be open by now, which stays. */
  closeInPlaceText(text: InPlaceText): void;
  setDrawSettings(tool: string, settings: DrawSettings): void;
  /** What has been set meanwhile goes before. */
  restoreDrawSettings(kept: ArchicadEditorState['drawSettings']): void;
  /** Of these tools; what is known of others stays. */
  setToolDefaults(defaults: ArchicadEditorState['toolDefaults']): void;
  setAreaDraft(draft: ArchicadEditorState['areaDraft']): void;

  addGuide(story: number, line: readonly [PlanPoint, PlanPoint]): void;
  /** Of all stories when none is given. */
  clearGuides(story?: number): void;
  changeSnaps(change: Partial<SnapPrefs>): void;
  setSnapGrid(isOn: boolean): void;
  setSnapGridStep(metres: number): void;
  toggleRefLines(): void;

  openDialog(dialog: OpenDialog, entered?: ArchicadEditorState['entered']): void;
  closeDialog(): void;
  /** Null when there is nothing to keep any more. */
  enter(name: string, value: object | null): void;
  openPanel(command: string): void;
  raisePanel(command: string): void;
  closePanel(command: string): void;
  ask(question: ConfirmRequest): void;
  /** Another one may have been asked since, which stays. */
  closeQuestion(question: ConfirmRequest): void;
  setCanvasNotice(text: string | null): void;
}

export type ArchicadEditorStore = ReadonlyStore<ArchicadEditorState & ArchicadEditorActions>;

export type ShownModel = Pick<
  HostModelView3DHandle,
  'fit' | 'capturePng' | 'screenBoundsOf' | 'reload' | 'refresh'
>;

/** All that belongs to one tab: it lives as long as the tab, also while another tab is shown. */
export interface ArchicadEditor {
  readonly src: string;
  readonly store: ArchicadEditorStore;
  readonly edits: ArchicadEdits;
  readonly tools: DrawingToolSession<ArchicadEditorState>;
  readonly navigator: EditorNavigator;
  readonly areas: AreaSelection;
  /** Null while the tab lies behind another. */
  canvas(): PlanCanvasHandle | null;
  /** The 3D view, while it is shown. */
  model(): ShownModel | null;
  bindModel(model: ShownModel): Stop;
  /** After every frame of the plan or the model: it may have been moved or zoomed. */
  readonly drawn: Notice;
  /** Reads the whole project from Archicad again. */
  refresh(): Promise<void>;
  /** Loads again after a failure. */
  retry(): void;
}

// Commands

/** What decides whether a command can be had. */
export interface CommandContext {
  readonly ready: boolean;
  readonly selection: number;
  readonly agentBusy: boolean;
  readonly live: boolean;
  /** A tool waits for input. */
  readonly command: boolean;
  readonly view: ViewKind;
  readonly undo: ArchicadUndoState;
  /** What Repeat would repeat. */
  readonly repeat: string | null;
  /** Why nothing can be written to Archicad. */
  readonly writeBlock: string | null;
  /** Why the tool behind a command can't be used now. */
  readonly drawRefusal: (command: string) => string | null;
}

export interface PanelProps {
  /** By which the store knows the panel. */
  readonly command: string;
}

/** One record a command, which menus, toolbars, palettes and keys read. */
export interface EditorCommand<Id extends string = string> {
  readonly id: Id;
  readonly label: string;
  readonly icon?: EditorIcon;
  /** The first is the one that menus name. */
  readonly keys?: readonly KeyChord[];
  /** Without it, its dialog, panel or the tool of this id; without any the command is shown, and is still to come. */
  readonly run?: (editor: ArchicadEditor) => void;
  /** Opens over the editor, and begins anew each time. */
  readonly Dialog?: ComponentType;
  /** Opens beside the drawing, and people go on working. */
  readonly Panel?: ComponentType<PanelProps>;
  /** It arms a tool that draws, which knows itself where it can be used. */
  readonly draws?: boolean;
  /** Whether its entry has a check mark, or its button is pressed. */
  readonly isOn?: (state: ArchicadEditorState) => boolean;
  /** It changes the project. */
  readonly write?: boolean;
  readonly needsSelection?: boolean;
  /** Not while a tool waits for input. */
  readonly idleOnly?: boolean;
  /** It needs the project in Archicad, though nothing need be writable. */
  readonly project?: boolean;
  readonly offIn?: readonly ViewKind[];
  /** Needs a selection in these views only. */
  readonly selectionIn?: readonly ViewKind[];
  /** Why it can never be had. */
  readonly blocked?: string;
  /** Returns what the command would act on now. Its label ends with this, as in "Undo Drag". */
  readonly about?: (context: CommandContext) => string | null;
  /** Returns why this command in particular is disabled now, or null. */
  readonly refusal?: (context: CommandContext) => string | null;
  /** Returns what the tooltip of the enabled command warns of, or null. */
  readonly warning?: (context: CommandContext) => string | null;
  /** Shown in place of the label as its tooltip. */
  readonly note?: string;
}

// Tools

/** What somebody has set, by the keys of a tool's settings. */
export type SettingValues<Name extends string = string> = Readonly<
  Partial<Record<Name | 'favoriteName', unknown>>
>;

export interface ArchicadToolContext<Name extends string = string> extends ToolContext {
  readonly store: ArchicadEditorStore;
  readonly edits: ArchicadEdits;
  settings(): DrawSettings<Name>;
  /** The user's values, completed by Archicad's. */
  values(): SettingValues<Name>;
  defaults(): Fields | null;
  storyElements(): readonly PlanElement[];
  wand(): boolean;
  supports(feature: ArchicadPluginFeature): boolean;
}

export type ArchicadTool = DrawingTool<ArchicadEditorState>;

export interface ArchicadToolSpec<Name extends string = string> extends ToolSpec<ArchicadEditorState> {
  /** The command that starts it; those of the pet palette have none. */
  readonly ribbonId: CommandId | `tool.${string}` | `pet.${string}`;
  /** Tools that draw; all others change what is there. */
  readonly draws?: DrawToolKind<Name>;
  /** Starts without a selection, though it changes what is there. */
  readonly selectionFree?: boolean;
  create(context: ArchicadToolContext<Name>, spec: ArchicadToolSpec): ArchicadTool;
}

export interface DrawToolKind<Name extends string = string> {
  /** Of its button in the Toolbox. */
  readonly icon?: EditorIcon;
  readonly keys?: readonly KeyChord[];
  /** The type of element that it makes; null for a tool that makes none. */
  readonly kind: CreatedType | null;
  /** The type whose settings in Archicad complete the user's. */
  readonly defaultsType: CreatedType | null;
  /** The first is the default, unless `defaultMethod` names another. */
  readonly methods: readonly { readonly id: string; readonly label: string }[];
  readonly defaultMethod?: string;
  /** Whether it draws in worksheets, too; where people would expect it to, a text tells why it does not. */
  readonly worksheets?: true | string;
  readonly settings: readonly ToolSetting<Name>[];
}

/** One of the settings that new elements start from. */
export interface ToolSetting<Name extends string = string> {
  readonly key: Name;
  readonly label: string;
  /** Lengths are metres and angles radians; a layer is its index, and a library part its name. */
  readonly kind: InfoField['kind'] | 'bool' | 'layer' | 'structure' | 'refLine' | 'fill' | 'library';
  /** The Info Box offers it while the tool is in hand. */
  readonly info?: boolean;
  readonly min?: number;
  readonly max?: number;
  readonly positive?: boolean;
  /** `story` is the one that is drawn on, if any. */
  readonly options?: (plan: PlanDocument, story: number | null) => readonly FieldOption[];
  /** What Archicad's own settings of the tool say. Absent where they say nothing of it. */
  readonly fromDefaults?: (defaults: Fields) => unknown;
  /** What takes its place when neither the user nor Archicad tells. */
  readonly unset?: (plan: PlanDocument) => string;
  readonly blocked?: (plan: PlanDocument) => string | null;
}

// Fields of selected elements

export type FieldValue = string | number;

export interface FieldContext {
  readonly plan: PlanDocument;
  readonly elements: readonly PlanElement[];
  /** As Archicad tells them; an element that has not been read is missing. */
  readonly details: ReadonlyMap<string, Fields>;
}

export interface FieldOption {
  readonly value: string;
  readonly label: string;
  readonly disabled?: boolean;
  readonly title?: string;
}

/** One setting of selected elements: how it is read, what it may be, and the edit that changes it. */
export interface InfoField {
  readonly key: string;
  readonly label: string;
  /** Lengths are metres, angles radians and colours "#" with six digits. */
  readonly kind: 'length' | 'angle' | 'number' | 'pen' | 'text' | 'select' | 'color';
  /** Without it, "geometry". */
  readonly section?: 'geometry' | 'floorPlan' | 'model';
  readonly group?: string;
  /** The Info Box offers it as well. */
  readonly info?: boolean;
  /** False for what Pick Up leaves out. */
  readonly inject?: boolean;
  readonly feature?: ArchicadPluginFeature;
  readonly min?: number;
  readonly max?: number;
  readonly positive?: boolean;
  /** An empty field is a value of its own. */
  readonly clearable?: boolean;
  readonly options?: (context: FieldContext) => readonly FieldOption[];
  /** Undefined while nobody knows. */
  readonly read: (details: Fields | undefined, element: PlanElement) => FieldValue | undefined;
  readonly edit: (elementType: string, value: FieldValue, context: FieldContext) => EditSpec;
  readonly hidden?: (context: FieldContext) => boolean;
  /** Each answers the reason, if there is one. */
  readonly blocked?: (context: FieldContext) => string | null;
  readonly refuse?: (value: FieldValue, context: FieldContext) => string | null;
  /** What to tell the user once the edit is done. */
  readonly after?: (value: FieldValue, context: FieldContext) => string | null;
}

// What surrounds the plan

/** A panel that can be shown, hidden and moved. */
export interface EditorPalette<Id extends string = string> {
  readonly id: Id;
  readonly title: string;
  readonly dock: 'left' | 'right' | 'top' | 'bottom';
  readonly Component: ComponentType;
  /** Stands in its place where the drawing needs the room. */
  readonly Folded?: ComponentType;
}
