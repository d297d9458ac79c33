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
  PlanStory,
  ViewDatabase,
  ViewDrawing,
} from '../../../shared/cad/plan';
import type { Notice, Stop } from '../../../shared/lifecycle';
import type { PrepareResult } from '../../../shared/records/models';
import type { KeyChord } from '../../kit/commands/command';
import type { ReadonlyStore } from '../../kit/readonlyStore';
import type { HostModelLoad, HostModelView3DHandle } from '../../models/live/hostViewTypes';
import type { PlanCanvasHandle } from '../../plans/canvas/planCanvasTypes';
import type { PlanPointer } from '../../plans/planTypes';
import type { SnapPrefs } from '../../plans/snap/snapTypes';
import type { DrawingToolSession } from '../../plans/tools/DrawingToolSession';
import type { PreviewShape } from '../../plans/tools/previewShapes';
import type { DrawingTool, ToolContext, ToolSpec, ToolUiState } from '../../plans/tools/toolTypes';
import type { WaitingEdit } from '../kit/edits/EditQueue';
import type { EditOutcome, PlacementStatus } from '../kit/edits/outcome';
import type { EditorIcon } from './chrome/icons/drawIcon';
import type { CommandId } from './commands/table';
import type { SharedDialog } from './dialogs/table';
import type { AreaSelection } from './picking/areaSelection';

/**
 * Types that connect the parts of the Archicad editor. Plan coordinates are in metres, angles in radians,
 * counter-clockwise. Elements are identified by their GUIDs.
 */

type Ids = readonly string[];
type Fields = Readonly<Record<string, unknown>>;

// Edits

/** Additions to an operation that only the editor uses. They are not sent to the core. */
interface EditNotes {
  /** Replaces the default label. */
  readonly label?: string;
  /** Name of the property, class or category value that is set, for the label. */
  readonly named?: string;
  /** Keeps the current selection instead of selecting the copies. */
  readonly keepSelection?: boolean;
}

type WithOptionalIds<Op> = Op extends { readonly ids: Ids } ? Omit<Op, 'ids'> & { readonly ids?: Ids } : Op;

/**
 * Operations that need a label, because they don't act on elements: the default "Change 2 elements" would be
 * wrong. The excluded ones have defaults of their own.
 */
type NeedsLabel = Exclude<KindWithoutIds, 'ac.ungroup' | `ac.nav.${string}`>;

/** One of several changes in a step. It needs no label, because the step has one. */
export type EditStep =
  /**
   * An operation of the core. Without `ids` it applies to the selection, or to the ids passed to `runEdit`.
   */
  | (WithOptionalIds<ArchicadOp> & EditNotes)
  /** Sets fields of elements, depending on their type. */
  | {
      readonly op: 'modify';
      readonly fields: FieldsByType;
      readonly label?: string;
      /** See `CreateSpec`. */
      readonly isKept?: boolean;
    }
  /** Several changes that are undone in one step. */
  | {
      readonly op: 'batch';
      readonly specs: readonly EditStep[];
      readonly label?: string;
      /** Whether the caller itself shows why the edit was refused. */
      readonly isShownByCaller?: boolean;
    }
  | CreateSpec;

/** A change requested by a tool, palette or dialog: an operation of the core or a combination of several. */
export type EditSpec =
  | Exclude<EditStep, { readonly op: NeedsLabel }>
  | (Extract<EditStep, { readonly op: NeedsLabel }> & { readonly label: string });

export type EditSpecOf<Op extends EditSpec['op']> = Extract<EditSpec, { readonly op: Op }>;

export interface CreateSpec {
  readonly op: 'create';
  /** New UUID that identifies the creation. */
  readonly key: string;
  readonly label: string;
  readonly kind: CreatedType;
  readonly items: readonly Fields[];
  readonly hostIds?: Ids;
  readonly story: number;
  /** Shapes drawn until the new elements arrive. */
  readonly ghost: readonly PreviewShape[];
  /**
   * Whether the caller keeps the user's input and can send it again. Otherwise a message offers to retry if
   * Archicad can't take the edit.
   */
  readonly isKept?: boolean;
  /** Operations that run after the creation, in the same step. */
  readonly then?: readonly ArchicadOp[];
}

/** An edit that is held until the agent has finished. */
export interface PendingEdit extends WaitingEdit {
  readonly spec: EditSpec;
  readonly ids: Ids;
  /** Worksheet that the edit belongs to, or null for the project. */
  readonly databaseId: string | null;
  /** Revision on which the edit is based. Later changes by the agent must not be overwritten silently. */
  readonly revision: string | null;
  /**
   * Stories at the time of the edit, to which its story numbers refer. Edits of worksheets and those stored by
   * older versions have none.
   */
  readonly stories?: readonly PlanStory[];
}

/** An edit that was sent to Archicad. It is drawn until the plan contains it. */
export interface SentEdit extends PendingEdit {
  /** First revision that contains the edit. Missing until Archicad has responded. */
  readonly until?: string;
}

/** How elements move. */
export type Movement = { readonly ids: Ids } & (
  | { readonly by: OpPoint }
  | { readonly offsets: ReadonlyMap<string, OpPoint> }
  | { readonly rotate: OpRotation }
  | { readonly mirror: readonly [OpPoint, OpPoint] }
);

export type ArchicadOutcome = EditOutcome<ArchicadOpsResult>;

export interface CreateResult {
  /** Sufficient for most tools. `outcome` has the details. */
  readonly status: PlacementStatus;
  /** In the order of the items, with null for an item that Archicad did not create. */
  readonly created: readonly (string | null)[];
  readonly outcome: ArchicadOutcome;
}

/** Sends all changes that the editor makes to the project. */
export interface ArchicadEdits {
  /**
   * Runs an edit on the selection, or on `ids` if given. By default it applies to the drawing that contains
   * them; with `databaseId` null it applies to the project. If others have changed the elements since
   * `revision`, the edit is refused. By default, that is the latest one. `stories` are those to which the story
   * numbers of the edit refer, by default the current ones.
   */
  runEdit(
    spec: EditSpec,
    ids?: Ids,
    databaseId?: string | null,
    revision?: string | null,
    stories?: PendingEdit['stories'],
  ): Promise<ArchicadOutcome>;
  runCreate(
    spec: CreateSpec,
    databaseId?: string | null,
    stories?: PendingEdit['stories'],
  ): Promise<CreateResult>;
  /** Asks for confirmation first. */
  deleteSelection(): void;
  undo(): Promise<ArchicadOutcome>;
  redo(): Promise<ArchicadOutcome>;
  save(): Promise<EditOutcome>;
  /**
   * Waits until a drawing shows all edits, undos and redos that have begun in this tab. Returns false if that
   * takes too long. `databaseId` is null for the floor plan.
   */
  areShown(databaseId: string | null): Promise<boolean>;
  /**
   * Waits until Archicad has carried out everything that has begun in this tab. The plan already shows it, so
   * users expect it to be saved and sent. If that takes long, a message says that the action is waiting.
   */
  finishBefore(action: string): Promise<void>;
  applyPending(): Promise<void>;
}

// State

export type EditorView =
  | { readonly id: string; readonly kind: 'plan'; readonly title: string; readonly story: number }
  | { readonly id: '3d'; readonly kind: '3d'; readonly title: string }
  | {
      readonly id: string;
      readonly kind: 'database';
      readonly title: string;
      readonly databaseId: string;
      /** Archicad's name for the kind, such as "Section", "Worksheet" or "Layout". */
      readonly dbKind: string;
      readonly navItemId?: string;
      readonly titleRow?: string;
    };

/** Kinds of views that commands distinguish. */
export type ViewKind = 'plan' | '3d' | 'worksheet' | 'layout' | 'other';

export interface DatabaseViewState {
  readonly status: 'loading' | 'ready' | 'error';
  /** Last drawing that was read. It stays while a new one is loading or can't be read. */
  readonly view?: ViewDrawing;
  /** Reason why there is no drawing, or only an outdated one. */
  readonly message?: string;
  readonly stale?: boolean;
  /** Whether the drawing is being read again. */
  readonly isReading?: boolean;
}

export interface NavigatorItem {
  readonly id: string;
  readonly type: string;
  readonly name: string;
  readonly uiId: string;
  readonly prefix: string;
  /** Id of the displayed item, for an entry of the View Map. */
  readonly sourceId: string | null;
  /** Whether a worksheet or detail was created without a marker. Null if Archicad does not report it. */
  readonly isIndependent: boolean | null;
  readonly children: readonly NavigatorItem[];
}

export type NavigatorMapId = 'ProjectMap' | 'PublicViewMap' | 'LayoutBook' | 'PublisherSets';

export interface NavTreeState {
  readonly status: 'loading' | 'ready' | 'error';
  readonly root?: NavigatorItem;
  readonly message?: string;
}

/**
 * Reads and changes the Navigator's trees, views and items. Changes return whether Archicad carried them out.
 */
export interface EditorNavigator {
  loadTree(map: NavigatorMapId): Promise<void>;
  /** Opens an item in a tab of the editor. */
  open(item: NavigatorItem): Promise<void>;
  openNewWorksheet(item: Pick<NavigatorItem, 'id' | 'name' | 'uiId'>): Promise<void>;
  databaseOf(
    item: Pick<NavigatorItem, 'id' | 'sourceId'>,
  ): Promise<{ readonly databaseId: string } | { readonly message: string }>;
  rename(item: NavigatorItem, change: { readonly name?: string; readonly id?: string }): Promise<boolean>;
  /** Renames a story, whatever number it has by now. */
  renameStory(story: PlanStory, name: string): Promise<boolean>;
  /** Saves an item to the View Map. */
  saveView(item: NavigatorItem): Promise<void>;
  /** Asks for confirmation first. */
  remove(item: NavigatorItem, map: NavigatorMapId): void;
  /** Reads the item's drawing again if it is open. */
  rebuild(item: NavigatorItem): void;
  rebuildView(view: EditorView): void;
}

/** Part of an element under the pointer. Contour 0 is the outline, the others are holes. */
export type EditHit = { readonly id: string } & (
  | { readonly kind: 'vertex'; readonly contour: number; readonly index: number; readonly at: PlanPoint }
  | {
      readonly kind: 'edge';
      readonly contour: number;
      readonly index: number;
      readonly a: PlanPoint;
      readonly b: PlanPoint;
      /** Arc angle; 0 for a straight edge. */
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
  /** Command ids, row by row. The armed command starts at once. */
  readonly spec: { readonly rows: readonly Ids[]; readonly armed: string | null };
  readonly active: string | null;
}

export interface EditorClipboard {
  readonly ids: Ids;
  /** Centre of the copied elements when they were copied or pasted. */
  readonly base: PlanPoint;
  readonly story: number;
  /** Whether Paste moves the elements. `presentClipboard` says whether it still does. */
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

/** A text that the user is typing on the plan. */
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

/** The dialog over the editor: the `Dialog` of a command, or one that several commands share. */
export type OpenDialog = { readonly id: 'command'; readonly command: string } | SharedDialog;

export interface DrawSettings<Name extends string = string> {
  readonly method: string;
  readonly values: SettingValues<Name>;
  /**
   * The layer whose number is in the values. Archicad may give the number to another layer later. Without the
   * same number, this belongs to an earlier choice.
   */
  readonly layer?: { readonly index: number; readonly guid: string };
}

export type CopyMode = 'move' | 'copy' | 'multiple';

export interface ArchicadEditorState {
  /** Path of the project file, or URL of a plan. */
  readonly src: string;
  readonly phase: 'loading' | 'ready' | 'blocked' | 'error';
  readonly plan: PlanDocument | null;
  readonly prepared: PrepareResult | null;
  readonly error: string | null;
  /** Whether the project is being read again. */
  readonly refreshing: boolean;
  /** Reason why the last refresh returned no newer plan, or null if it did. */
  readonly unread: string | null;
  /** Number of elements drawn approximately, because Archicad has not returned their exact shape yet. */
  readonly pendingPolygons: number;

  readonly openViews: readonly EditorView[];
  readonly activeViewId: string | null;
  readonly databases: ReadonlyMap<string, DatabaseViewState>;
  readonly navigatorMap: NavigatorMapId;
  /** Whether the Navigator is open over the drawing. Only used if there is no space beside it. */
  readonly navigatorOpen: boolean;
  readonly navTrees: ReadonlyMap<NavigatorMapId, NavTreeState>;
  /** Incremented when the Navigator's trees must be read again. */
  readonly navRevision: number;
  /**
   * Scale of Archicad's window: 100 for 1:100, or null for the story's own scale. Read again when the user
   * returns to this window.
   */
  readonly windowScale: number | null;
  /** The only story shown in the 3D view, or null for all. */
  readonly story3d: number | null;

  readonly tool: 'arrow' | 'marquee';
  /** Ids of the selected elements, in the order in which they were selected. */
  readonly selected: Ids;
  readonly selectionSource: 'editor' | 'archicad';
  /**
   * Until this time, selection reports from Archicad about these elements are ignored, because they only
   * repeat the editor's selection. With `ids` null, this applies to all elements.
   */
  readonly selectionEcho: { readonly ids: Ids | null; readonly until: number } | null;
  readonly hovered: string | null;
  /** Numbers of the layers hidden in this tab only. They follow their layers if Archicad numbers them anew. */
  readonly hiddenLayers: readonly number[];

  readonly live: ArchicadLiveState | null;
  readonly lastEvent: ArchicadLiveEvent | null;
  readonly undo: ArchicadUndoState;
  /** Revision of the project after the last edit, undo or redo of this tab. */
  readonly revisionAfter: string | null;
  readonly teamwork: boolean;
  /** Incremented when reservations must be read again. */
  readonly reservationTick: number;

  /** Whether the 3D model has elements to show. */
  readonly modelReady: boolean;
  readonly modelLoad: HostModelLoad;
  /** Revision of the displayed 3D model, or null if it isn't known. */
  readonly modelRevision: string | null;

  /** Edits that are held; `edits` manages them. */
  readonly pending: readonly PendingEdit[];
  /** Edits on their way to Archicad and into the plan, oldest first. `plannedChanges` says what they change. */
  readonly sent: readonly SentEdit[];
  /** Movement of the elements that the user is dragging. */
  readonly moved: Movement | null;
  readonly lastTransform: EditSpec | null;

  readonly modifyTool: string | null;
  readonly drawTool: string | null;
  readonly toolUi: ToolUiState | null;
  readonly drawSettings: Readonly<Record<string, DrawSettings>>;
  /** Archicad's default settings for each tool. */
  readonly toolDefaults: Readonly<Record<string, Fields>>;
  readonly petPalette: PetPaletteState | null;
  readonly wandArmed: boolean;
  readonly inPlaceText: InPlaceText | null;

  /** Infinite lines, each given by two points, keyed by story. */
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
  /** Whether elements of a group are selected individually, in the editor and in Archicad. */
  readonly groupsSuspended: boolean;

  readonly dialog: OpenDialog | null;
  /**
   * Unsent input of the open dialog, keyed by names that the dialog chooses. Empty for dialogs that don't
   * store their input.
   */
  readonly entered: Readonly<Record<string, unknown>>;
  /** Commands whose `Panel` is open beside the drawing. The last one is in front. */
  readonly panels: readonly string[];
  /** Panel that was just opened and has not received the focus yet. */
  readonly panelToFocus: string | null;
  /** Question shown above everything else, including dialogs. */
  readonly confirm: ConfirmRequest | null;
  readonly canvasNotice: { readonly text: string; readonly at: number } | null;
}

/** Each action changes the state in a single update. */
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
  /** Expects the same views with new titles. */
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
  /** With null, all selection reports from Archicad are ignored until the next call. */
  holdSelectionEcho(ids: Ids | null): void;
  setSelectionTool(tool: ArchicadEditorState['tool']): void;
  suspendGroups(isSuspended: boolean): void;
  holdQuick(isHeld: boolean): void;
  setBoxPending(isPending: boolean): void;
  setClipboard(clipboard: EditorClipboard): void;
  toggleLayer(index: number): void;
  showAllLayers(): void;

  setModelReady(isReady: boolean): void;
  setModelLoad(load: HostModelLoad): void;
  setModelRevision(revision: string | null): void;

  addSent(edit: SentEdit): void;
  /** Takes the response to an edit. Refused elements are shown as the plan has them. */
  settleSent(id: string, result: Pick<ArchicadOpsResult, 'revisionAfter' | 'created' | 'failed'>): void;
  dropSent(id: string): void;
  setMoved(moved: Movement | null): void;
  setPending(edits: readonly PendingEdit[]): void;
  setUndo(undo: ArchicadUndoState): void;
  /** Takes the result of an edit, an undo or a redo. */
  noteDone(result: Pick<ArchicadOpsResult, 'undo' | 'revisionAfter'>): void;
  /** Sets the edit that Repeat runs again. */
  setLastTransform(spec: EditSpec): void;

  setModifyTool(id: string | null): void;
  setDrawTool(id: string | null): void;
  setToolUi(toolUi: ToolUiState | null): void;
  setPetPalette(palette: PetPaletteState | null): void;
  armWand(isArmed: boolean): void;
  openInPlaceText(text: InPlaceText): void;
  /** Does nothing if another text has been opened since. */
  closeInPlaceText(text: InPlaceText): void;
  setDrawSettings(tool: string, settings: DrawSettings): void;
  /** Restores stored settings. Settings changed in the meantime take precedence. */
  restoreDrawSettings(stored: ArchicadEditorState['drawSettings']): void;
  /** Replaces the defaults of the given tools and keeps the others. */
  setToolDefaults(defaults: ArchicadEditorState['toolDefaults']): void;
  setAreaDraft(draft: ArchicadEditorState['areaDraft']): void;

  addGuide(story: number, line: readonly [PlanPoint, PlanPoint]): void;
  /** Removes the guides of one story, or all guides if no story is given. */
  clearGuides(story?: number): void;
  changeSnaps(change: Partial<SnapPrefs>): void;
  setSnapGrid(isOn: boolean): void;
  setSnapGridStep(metres: number): void;
  toggleRefLines(): void;

  openDialog(dialog: OpenDialog): void;
  closeDialog(): void;
  /** With null, the input is removed. */
  enter(name: string, value: object | null): void;
  openPanel(command: string): void;
  raisePanel(command: string): void;
  closePanel(command: string): void;
  ask(question: ConfirmRequest): void;
  /** Does nothing if another question has been asked since. */
  closeQuestion(question: ConfirmRequest): void;
  setCanvasNotice(text: string | null): void;
}

export type ArchicadEditorStore = ReadonlyStore<ArchicadEditorState & ArchicadEditorActions>;

export type ShownModel = Pick<
  HostModelView3DHandle,
  'fit' | 'capturePng' | 'captureForRender' | 'screenBoundsOf' | 'reload' | 'refresh' | 'tryAgain'
>;

/** Everything that belongs to one tab. It lives as long as the tab, including while another tab is active. */
export interface ArchicadEditor {
  readonly src: string;
  readonly store: ArchicadEditorStore;
  readonly edits: ArchicadEdits;
  readonly tools: DrawingToolSession<ArchicadEditorState>;
  readonly navigator: EditorNavigator;
  readonly areas: AreaSelection;
  /** Returns null while another tab is active. */
  canvas(): PlanCanvasHandle | null;
  /** Returns null unless the 3D view is shown. */
  model(): ShownModel | null;
  bindModel(model: ShownModel): Stop;
  /** Notifies after every frame of the plan or the model, which may have moved or zoomed. */
  readonly drawn: Notice;
  /** Reads the whole project from Archicad again. */
  refresh(): Promise<void>;
  /** Loads again after a failure. */
  retry(): void;
}

// Commands

/** State that determines whether a command is available. */
export interface CommandContext {
  readonly ready: boolean;
  readonly selection: number;
  readonly agentBusy: boolean;
  readonly live: boolean;
  /** Whether a tool is waiting for input. */
  readonly command: boolean;
  readonly view: ViewKind;
  readonly undo: ArchicadUndoState;
  /** Label of the edit that Repeat would run. */
  readonly repeat: string | null;
  /** Reason why nothing can be written to Archicad, or null. */
  readonly writeBlock: string | null;
  /** Returns why the tool of a command can't be used now, or null. */
  readonly drawRefusal: (command: string) => string | null;
}

export interface PanelProps {
  /** Id of the panel's command, by which the store identifies the panel. */
  readonly command: string;
}

/** Describes a command for menus, toolbars, palettes and shortcuts. */
export interface EditorCommand<Id extends string = string> {
  readonly id: Id;
  readonly label: string;
  readonly icon?: EditorIcon;
  /** Menus show the first shortcut. */
  readonly keys?: readonly KeyChord[];
  /**
   * Default: opens the command's dialog or panel, or starts the tool with this id. A command without any of
   * these is shown as not available yet.
   */
  readonly run?: (editor: ArchicadEditor) => void;
  /** Opens over the editor, with new state each time. */
  readonly Dialog?: ComponentType;
  /** Opens beside the drawing, which stays usable. */
  readonly Panel?: ComponentType<PanelProps>;
  /** Whether the command starts a drawing tool. The tool itself determines where it can be used. */
  readonly draws?: boolean;
  /** Whether the command's menu entry is checked and its button is pressed. */
  readonly isOn?: (state: ArchicadEditorState) => boolean;
  /** Whether the command changes the project. */
  readonly write?: boolean;
  readonly needsSelection?: boolean;
  /** Whether the command is disabled while a tool is waiting for input. */
  readonly idleOnly?: boolean;
  /** Whether the project must be open in Archicad, even if it is read-only. */
  readonly project?: boolean;
  readonly offIn?: readonly ViewKind[];
  /** Views in which the command needs a selection. */
  readonly selectionIn?: readonly ViewKind[];
  /** Reason why the command is never available. */
  readonly blocked?: string;
  /** Returns what the command would act on now, which is added to its label, as in "Undo Drag". */
  readonly about?: (context: CommandContext) => string | null;
  /**
   * Returns why this command is disabled now, or null. Only for reasons that the other fields don't cover.
   */
  readonly refusal?: (context: CommandContext) => string | null;
  /** Returns a warning for the tooltip of the enabled command, or null. */
  readonly warning?: (context: CommandContext) => string | null;
  /** Tooltip that replaces the label. */
  readonly note?: string;
}

// Tools

/** The user's values, keyed by the names of a tool's settings. */
export type SettingValues<Name extends string = string> = Readonly<
  Partial<Record<Name | 'favoriteName', unknown>>
>;

export interface ArchicadToolContext<Name extends string = string> extends ToolContext {
  readonly store: ArchicadEditorStore;
  readonly edits: ArchicadEdits;
  settings(): DrawSettings<Name>;
  /** Returns the user's values, completed with Archicad's defaults. */
  values(): SettingValues<Name>;
  defaults(): Fields | null;
  /** Returns the visible elements of the displayed story. */
  storyElements(): readonly PlanElement[];
  /** Returns all elements of the displayed story, also those that are hidden. */
  allStoryElements(): readonly PlanElement[];
  wand(): boolean;
  supports(feature: ArchicadPluginFeature): boolean;
}

export type ArchicadTool = DrawingTool<ArchicadEditorState>;

export interface ArchicadToolSpec<Name extends string = string> extends ToolSpec<ArchicadEditorState> {
  /** Command that starts the tool. Tools with a `pet.` id are started from the pet palette. */
  readonly ribbonId: CommandId | `tool.${string}` | `pet.${string}`;
  /** Only for tools that draw. All other tools change existing elements. */
  readonly draws?: DrawToolKind<Name>;
  /** Whether a tool that changes elements can start without a selection. */
  readonly selectionFree?: boolean;
  create(context: ArchicadToolContext<Name>, spec: ArchicadToolSpec): ArchicadTool;
}

export interface DrawToolKind<Name extends string = string> {
  /** Icon of the button in the Toolbox. */
  readonly icon?: EditorIcon;
  readonly keys?: readonly KeyChord[];
  /** Type of the new elements, or null for a tool that creates none. */
  readonly kind: CreatedType | null;
  /** Element type whose defaults in Archicad complete the user's settings. */
  readonly defaultsType: CreatedType | null;
  /** The first method is the default unless `defaultMethod` is set. */
  readonly methods: readonly { readonly id: string; readonly label: string }[];
  readonly defaultMethod?: string;
  /**
   * True if the tool also draws in worksheets. A text explains why it doesn't, where users would expect it
   * to.
   */
  readonly worksheets?: true | string;
  readonly settings: readonly ToolSetting<Name>[];
}

/** A setting for new elements. */
export interface ToolSetting<Name extends string = string> {
  readonly key: Name;
  readonly label: string;
  /**
   * Lengths are in metres and angles in radians. A layer is given by its index, a library part by its name.
   */
  readonly kind: InfoField['kind'] | 'bool' | 'layer' | 'structure' | 'refLine' | 'fill' | 'library';
  /** Whether the Info Box shows the setting while the tool is active. */
  readonly info?: boolean;
  readonly min?: number;
  readonly max?: number;
  readonly positive?: boolean;
  /** `story` is the story that the user draws on, if any. */
  readonly options?: (plan: PlanDocument, story: number | null) => readonly FieldOption[];
  /**
   * Returns the value from Archicad's default settings of the tool. Missing if they don't include this
   * setting.
   */
  readonly fromDefaults?: (defaults: Fields) => unknown;
  /** Returns the placeholder shown when neither the user nor Archicad has set a value. */
  readonly unset?: (plan: PlanDocument) => string;
  readonly blocked?: (plan: PlanDocument) => string | null;
}

// Fields of selected elements

export type FieldValue = string | number;

export interface FieldContext {
  readonly plan: PlanDocument;
  readonly elements: readonly PlanElement[];
  /** Settings returned by Archicad, keyed by element. Elements that have not been read are missing. */
  readonly details: ReadonlyMap<string, Fields>;
}

export interface FieldOption {
  readonly value: string;
  readonly label: string;
  readonly disabled?: boolean;
  readonly title?: string;
}

/** A setting of selected elements: how it is read, which values it allows, and the edit that changes it. */
export interface InfoField {
  readonly key: string;
  readonly label: string;
  /** Lengths are in metres, angles in radians, and colours have the form "#rrggbb". */
  readonly kind: 'length' | 'angle' | 'number' | 'pen' | 'text' | 'select' | 'color';
  /** Default: "geometry". */
  readonly section?: 'geometry' | 'floorPlan' | 'model';
  readonly group?: string;
  /** Whether the Info Box shows the field, too. */
  readonly info?: boolean;
  /** False for fields that Pick Up doesn't copy. */
  readonly inject?: boolean;
  readonly feature?: ArchicadPluginFeature;
  readonly min?: number;
  readonly max?: number;
  readonly positive?: boolean;
  /** Whether an empty field is a valid value. */
  readonly clearable?: boolean;
  readonly options?: (context: FieldContext) => readonly FieldOption[];
  /** Returns undefined while the value is unknown. */
  readonly read: (details: Fields | undefined, element: PlanElement) => FieldValue | undefined;
  readonly edit: (elementType: string, value: FieldValue, context: FieldContext) => EditSpec;
  readonly hidden?: (context: FieldContext) => boolean;
  /** `blocked` and `refuse` return the reason, or null if there is none. */
  readonly blocked?: (context: FieldContext) => string | null;
  readonly refuse?: (value: FieldValue, context: FieldContext) => string | null;
  /** Returns a message for the user after the edit has succeeded, or null. */
  readonly after?: (value: FieldValue, context: FieldContext) => string | null;
}

// Palettes

/** A panel around the drawing that the user can show and hide. */
export interface EditorPalette<Id extends string = string> {
  readonly id: Id;
  readonly title: string;
  readonly dock: 'left' | 'right' | 'top' | 'bottom';
  readonly Component: ComponentType;
  /** Replaces the palette when the drawing needs the space. */
  readonly Folded?: ComponentType;
}
