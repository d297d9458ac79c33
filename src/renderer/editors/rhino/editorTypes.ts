import type { ComponentType } from 'react';
import type { Camera, Group, Matrix4, OrthographicCamera, PerspectiveCamera, Ray, Vector3 } from 'three';
import type {
  RhinoCatalog,
  RhinoObject,
  RhinoPackage,
  RhinoPoint,
  RhinoSnapKind,
  RhinoSnapPoints,
} from '../../../shared/cad/rhino/document';
import type { RhinoModelFrame } from '../../../shared/cad/rhino/glb';
import type { RhinoCommandState, RhinoLiveState, RhinoPatch } from '../../../shared/cad/rhino/link';
import type { RhinoOp, RhinoOpsReply, RhinoPlaneAxes } from '../../../shared/cad/rhino/operations';
import type { RhinoPanels } from '../../../shared/cad/rhino/panels';
import type { Notice, Stop } from '../../../shared/lifecycle';
import type { ReadonlyStore } from '../../kit/readonlyStore';
import type { PatchedScene } from '../../models/live/PatchedScene';
import type { WaitingEdit } from '../kit/edits/EditQueue';
import type { EditOutcome } from '../kit/edits/outcome';

/**
 * How the parts of the Rhino viewer see each other. Points of the model are in its own coordinates and units, Z up;
 * what is drawn is in metres, Y up, and a `RhinoFrame` leads from one to the other. Pixels are those of CSS, from
 * the top left corner of a view.
 */

// Views

export type RhinoViewName = 'Top' | 'Perspective' | 'Front' | 'Right';

export type RhinoDisplayMode = 'wireframe' | 'shaded' | 'rendered' | 'ghosted' | 'xray' | 'arctic';

/** How a view looks, beside its mode. */
export interface RhinoDisplaySettings {
  /** It can't be moved or turned. */
  readonly locked: boolean;
  readonly background: 'app' | 'solid' | 'gradient2' | 'gradient4' | 'transparent';
  /** Of the background, which takes as many as it needs. */
  readonly colors: readonly [string, string, string, string];
  readonly flat: boolean;
  readonly edges: boolean;
  readonly curves: boolean;
  readonly points: boolean;
  readonly text: boolean;
  /** In per cent, on top of what objects have of their own. */
  readonly transparency: number;
  readonly zAxis: boolean;
  readonly colorBackfaces: boolean;
  readonly backface: string;
  /** The address of a picture behind the model; empty for none. */
  readonly wallpaper: string;
  readonly wallpaperShow: boolean;
  readonly wallpaperGray: boolean;
  readonly title: string;
}

export type RhinoFrame = RhinoModelFrame;

export interface RhinoView {
  readonly name: RhinoViewName;
  readonly element: HTMLElement;
  readonly camera: PerspectiveCamera | OrthographicCamera;
  /** Its place in the canvas that all views share. */
  readonly rect: {
    readonly x: number;
    readonly y: number;
    readonly width: number;
    readonly height: number;
  };
}

export interface RhinoCamera {
  readonly parallel: boolean;
  /** In millimetres; null for a parallel view. */
  readonly lens: number | null;
  readonly position: Vector3;
  readonly target: Vector3;
}

/** The four views, as everything beside them sees them. All coordinates are those of what is drawn. */
export interface RhinoEngine {
  readonly views: ReadonlyMap<RhinoViewName, RhinoView>;
  /** For what lies over the model: handles, previews. Whoever adds to it releases it. */
  readonly overlays: Group;
  cameraOf(name: RhinoViewName): RhinoCamera | null;
  setCamera(
    name: RhinoViewName,
    changes: { readonly position?: Vector3; readonly target?: Vector3; readonly lens?: number },
  ): void;
  setProjection(name: RhinoViewName, parallel: boolean): void;
  /** Told after each change of any camera, and of the views' sizes. */
  subscribe(listener: () => void): Stop;
  /** Draws all views with the next frame. */
  requestRender(): void;
  ray(view: RhinoView, x: number, y: number): Ray;
  /** How large a pixel of the view is at a point. */
  pixelAt(view: RhinoView, point: Vector3): number;
  /** Null where the pointer's ray misses the view's construction plane. */
  planePoint(view: RhinoView, x: number, y: number, through: Vector3): Vector3 | null;
  /** Without a name that of the only view shown, else Perspective. */
  capturePng(name?: RhinoViewName): Promise<Blob>;
}

export interface RhinoWireHit {
  readonly id: string;
  /** On the line, where it passes closest to the pointer. */
  readonly point: Vector3;
  readonly segment: readonly [Vector3, Vector3];
}

/** The lines of all objects. */
export interface RhinoWires {
  /** The nearest line within so many pixels: 6, unless told otherwise. */
  pick(
    camera: Camera,
    x: number,
    y: number,
    width: number,
    height: number,
    tolerance?: number,
  ): RhinoWireHit | null;
  /** Draws the selected lines elsewhere, while somebody drags them. */
  setSelectionMatrix(matrix: Matrix4 | null): void;
}

/** What is drawn now; empty while a model loads. */
export interface RhinoSceneRefs {
  readonly layered: PatchedScene | null;
  readonly wires: RhinoWires | null;
  readonly frame: RhinoFrame;
}

// Commands of the viewer

/** In which somebody draws: points of it are origin + u·x + v·y. */
export interface CPlane extends RhinoPlaneAxes {
  readonly origin: RhinoPoint;
}

/** The lines that show what a click at a point would make. */
export type RhinoPreview = (point: RhinoPoint) => readonly (readonly RhinoPoint[])[];

/** What the running command asks for; its name is null while there is none. */
export interface RhinoRunnerState {
  readonly name: string | null;
  readonly prompt: string;
  readonly base: RhinoPoint | null;
  readonly preview: RhinoPreview | null;
  /** For the next point alone. */
  readonly snap: RhinoSnapKind | null;
  readonly distance?: number | undefined;
  /** In degrees. */
  readonly angle?: number | undefined;
}

export interface RhinoPointQuestion {
  readonly prompt: string;
  readonly base?: RhinoPoint;
  readonly preview?: RhinoPreview;
  /** Enter answers with no point instead of ending the command. */
  readonly optional?: true;
  /** A typed number is a point at that distance from the base. */
  readonly typedDistance?: boolean;
}

/** What a command asks the user. All of it fails once the command was cancelled. */
export interface RhinoQuestions {
  getPoint(question: RhinoPointQuestion & { readonly optional: true }): Promise<RhinoPoint | null>;
  getPoint(question: RhinoPointQuestion): Promise<RhinoPoint>;
  getNumber(prompt: string, fallback?: number): Promise<number>;
  /** Waits until the user has selected them. */
  getObjects(prompt: string): Promise<void>;
}

/** Runs one command at a time, and gives it clicks and typed answers. */
export interface RhinoRunner {
  readonly running: boolean;
  /** The command waits for an answer; else it is at work. */
  readonly asks: boolean;
  readonly wantsPoint: boolean;
  /** The plane of the view that is worked in; the views set it. */
  plane: CPlane;
  run(name: string, procedure: (ask: RhinoQuestions) => Promise<void>): Promise<void>;
  click(point: RhinoPoint): void;
  /** Where a click at the point would end up. */
  constrain(point: RhinoPoint): RhinoPoint;
  enter(): void;
  /** Answers whether the text was taken. */
  submit(text: string): boolean;
  cancel(): void;
}

/** What commands do to the tab. */
export interface RhinoCommandContext {
  readonly runner: RhinoRunner;
  /** Of the active view. */
  plane(): CPlane;
  readonly edit: RhinoEdits['run'];
  selection(): readonly string[];
  /** Also in Rhino, while it has the document open. */
  select(ids: Iterable<string>): void;
  readonly undo: () => Promise<unknown>;
  readonly redo: () => Promise<unknown>;
  readonly save: () => Promise<unknown>;
  zoomExtents(): void;
  zoomSelected(): void;
  selectAll(): void;
}

/** What typed text, toolbar buttons and keys mean. */
export interface RhinoCommands {
  /** Answers whether the viewer has such a command. */
  start(name: string): boolean;
  /** Empty text is Enter. */
  submit(text: string): void;
}

export interface RhinoSnapHit {
  readonly point: RhinoPoint;
  readonly kind: RhinoSnapKind;
  /** Where it lies in the view. */
  readonly x: number;
  readonly y: number;
  readonly id: string;
}

export interface RhinoSnapFinder {
  /** The objects have changed. */
  forget(ids: Iterable<string>): void;
  find(
    view: RhinoView,
    wires: RhinoWires,
    frame: RhinoFrame,
    x: number,
    y: number,
    kinds: ReadonlySet<RhinoSnapKind>,
    oneShot: RhinoSnapKind | null,
    base: RhinoPoint | null,
  ): RhinoSnapHit | null;
}

export interface RhinoGumballHandle {
  readonly kind: 'move' | 'scale' | 'rotate';
  readonly axis: 0 | 1 | 2;
}

/** The handles at the selection. */
export interface RhinoHandles {
  readonly dragging: boolean;
  /** Null hides them. */
  place(point: RhinoPoint | null, frame: RhinoFrame): void;
  /** Called before each view is drawn: they are as large in all of them. */
  scaleFor(view: RhinoView): void;
  hit(view: RhinoView, x: number, y: number): RhinoGumballHandle | null;
  begin(view: RhinoView, handle: RhinoGumballHandle, x: number, y: number): void;
  /** The transform since the drag began, in coordinates of the model. */
  update(x: number, y: number): Matrix4 | null;
  end(): void;
  dispose(): void;
}

/** What the viewer is put together from; `parts.ts` lists them. */
export interface RhinoEditorParts {
  createRunner(publish: (state: RhinoRunnerState) => void): RhinoRunner;
  createCommands(store: RhinoDocStore, context: RhinoCommandContext): RhinoCommands;
  createSnapFinder(fetch: (ids: readonly string[]) => Promise<readonly RhinoSnapPoints[]>): RhinoSnapFinder;
  createHandles(engine: RhinoEngine): RhinoHandles;
}

// Edits

export type RhinoOutcome = EditOutcome<RhinoOpsReply>;

export interface RhinoEdits {
  /** As one batch. */
  run(label: string, operations: readonly RhinoOp[]): Promise<RhinoOutcome>;
  undo(): Promise<EditOutcome>;
  redo(): Promise<EditOutcome>;
  save(): Promise<EditOutcome>;
  applyPending(): Promise<void>;
  /** Tells that Rhino could not take something, and keeps it until somebody has answered. */
  offerRetry(message: string, again: () => void): void;
}

/** An edit that waits until Rhino can take it. */
export interface RhinoQueuedEdit extends WaitingEdit {
  readonly operations: readonly RhinoOp[];
  readonly waitsFor: 'agent' | 'command';
}

// What the tab knows

export interface RhinoHistoryLine {
  readonly text: string;
  readonly kind: 'output' | 'input' | 'error';
}

/** What the next click in a view picks, for a panel. */
export type RhinoPlacing = 'match' | 'match-material' | 'camera' | 'target' | 'focus';

export interface RhinoDocState {
  readonly src: string;
  /** File: the saved file is shown, which can't be changed here. */
  readonly tier: 'loading' | 'live' | 'file';
  readonly error: string | null;
  /** State of the document in Rhino up to which the objects have every change; null for those of the saved file. */
  readonly revision: string | null;
  readonly catalog: RhinoCatalog | null;
  readonly objects: ReadonlyMap<string, RhinoObject>;
  /** Whether layers are hidden in this tab alone; counts as long as the saved file is shown. */
  readonly localHiddenLayers: ReadonlyMap<string, boolean>;
  readonly selected: ReadonlySet<string>;
  readonly hovered: string | null;
  /** Deleted here and not yet gone in Rhino. */
  readonly optimisticHidden: ReadonlySet<string>;
  readonly live: RhinoLiveState | null;
  /** The command that runs in Rhino's own window. */
  readonly command: RhinoCommandState | null;
  /** Those that wait; `edits` keeps them. */
  readonly pending: readonly RhinoQueuedEdit[];
  readonly runner: RhinoRunnerState;
  /** The last two hundred. */
  readonly history: readonly RhinoHistoryLine[];
  readonly pointer: RhinoPoint | null;
  readonly activeView: RhinoViewName;
  readonly modes: Readonly<Record<RhinoViewName, RhinoDisplayMode>>;
  readonly grid: boolean;
  readonly gumball: boolean;
  readonly osnaps: ReadonlySet<RhinoSnapKind>;
  readonly display: Readonly<Record<RhinoViewName, RhinoDisplaySettings>>;
  readonly placing: RhinoPlacing | null;
  readonly safeFrame: RhinoPanels['safe_frame'] | null;
  readonly focusPoint: RhinoPoint | null;
}

/** Each changes the state in one step. */
export interface RhinoDocActions {
  setPackage(document: RhinoPackage): void;
  applyPatch(patch: Pick<RhinoPatch, 'objects' | 'removed' | 'catalog' | 'reach'>): void;
  setSelected(ids: Iterable<string>): void;
  setHovered(id: string | null): void;
  setLive(live: RhinoLiveState): void;
  setCommand(command: RhinoCommandState | null): void;
  setRunner(runner: RhinoRunnerState): void;
  log(text: string, kind?: RhinoHistoryLine['kind']): void;
  setPointer(point: RhinoPoint | null): void;
  setActiveView(view: RhinoViewName): void;
  setMode(view: RhinoViewName, mode: RhinoDisplayMode): void;
  setDisplay(view: RhinoViewName, changes: Partial<RhinoDisplaySettings>): void;
  toggleOsnap(kind: RhinoSnapKind): void;
  toggleGrid(): void;
  toggleGumball(): void;
  toggleLocalLayer(layerId: string): void;
  hideOptimistically(ids: Iterable<string>): void;
  /** All of them without ids. */
  clearOptimistic(ids?: Iterable<string>): void;
  setPending(edits: readonly RhinoQueuedEdit[]): void;
  setError(error: string | null): void;
  setPlacing(placing: RhinoPlacing | null): void;
  setSafeFrame(settings: RhinoPanels['safe_frame'] | null): void;
  setFocusPoint(point: RhinoPoint | null): void;
}

export type RhinoDocStore = ReadonlyStore<RhinoDocState & RhinoDocActions>;

// The viewer of a tab

export interface RhinoEditor {
  readonly src: string;
  readonly store: RhinoDocStore;
  readonly edits: RhinoEdits;
  readonly runner: RhinoRunner;
  readonly commands: RhinoCommands;
  readonly context: RhinoCommandContext;
  readonly snaps: RhinoSnapFinder;
  /** What is drawn at the moment; told by `sceneChanged`. */
  scene(): RhinoSceneRefs;
  readonly sceneChanged: Notice;
  /** Null while the tab isn't shown; `useRhinoEngine` follows it. */
  engine(): RhinoEngine | null;
  readonly engineChanged: Notice;
  /** The field that takes what is typed over the views. */
  bindCommandInput(input: HTMLInputElement): Stop;
}

/** Something that stands around the views. */
export interface RhinoBar {
  readonly id: string;
  readonly dock: 'top' | 'right' | 'bottom';
  readonly Component: ComponentType;
}
