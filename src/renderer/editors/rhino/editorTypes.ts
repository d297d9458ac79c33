import type { ComponentType } from 'react';
import type { Group, Matrix4, OrthographicCamera, PerspectiveCamera, Ray, Vector3 } from 'three';
import type {
  RhinoCatalog,
  RhinoObject,
  RhinoPackage,
  RhinoPoint,
  RhinoSnapKind,
} from '../../../shared/cad/rhino/document';
import type { RhinoModelFrame } from '../../../shared/cad/rhino/glb';
import type { RhinoCommandState, RhinoLiveState, RhinoPatch } from '../../../shared/cad/rhino/link';
import type {
  RhinoExpectation,
  RhinoOp,
  RhinoOpsReply,
  RhinoPlaneAxes,
} from '../../../shared/cad/rhino/operations';
import type { RhinoPanels } from '../../../shared/cad/rhino/panels';
import type { Notice, Stop } from '../../../shared/lifecycle';
import type { ReadonlyStore } from '../../kit/readonlyStore';
import type { PatchedScene } from '../../models/live/PatchedScene';
import type { WaitingEdit } from '../kit/edits/EditQueue';
import type { EditOutcome } from '../kit/edits/outcome';

/**
 * The interfaces between the parts of the Rhino viewer. Points of the model use its own coordinates and
 * units, with Z up. The drawn scene uses metres with Y up, and a `RhinoFrame` converts between the two.
 * Pixels are CSS pixels from the top left corner of a view.
 */

// Views

export type RhinoViewName = 'Top' | 'Perspective' | 'Front' | 'Right';

export type RhinoDisplayMode = 'wireframe' | 'shaded' | 'rendered' | 'ghosted' | 'xray' | 'arctic';

/** Display settings of a view, besides its display mode. */
export interface RhinoDisplaySettings {
  /** Whether the camera of the view is locked. */
  readonly locked: boolean;
  readonly background: 'app' | 'solid' | 'gradient2' | 'gradient4' | 'transparent';
  /** Colours of the background, which uses only as many as it needs. */
  readonly colors: readonly [string, string, string, string];
  readonly flat: boolean;
  readonly edges: boolean;
  readonly curves: boolean;
  readonly points: boolean;
  readonly text: boolean;
  /** Additional transparency of all objects, in per cent. */
  readonly transparency: number;
  readonly zAxis: boolean;
  readonly colorBackfaces: boolean;
  readonly backface: string;
  /** URL of an image behind the model, or empty. */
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
  /** Position and size of the view in the canvas that all views share. */
  readonly rect: {
    readonly x: number;
    readonly y: number;
    readonly width: number;
    readonly height: number;
  };
}

export interface RhinoCamera {
  readonly parallel: boolean;
  /** Focal length in millimetres, or null for a parallel view. */
  readonly lens: number | null;
  readonly position: Vector3;
  readonly target: Vector3;
}

/** The four 3D views. All coordinates are those of the drawn scene. */
export interface RhinoEngine {
  readonly views: ReadonlyMap<RhinoViewName, RhinoView>;
  /**
   * Objects drawn over the model, such as handles and previews. Whoever adds an object must also dispose of
   * it.
   */
  readonly overlays: Group;
  cameraOf(name: RhinoViewName): RhinoCamera | null;
  setCamera(
    name: RhinoViewName,
    changes: { readonly position?: Vector3; readonly target?: Vector3; readonly lens?: number },
  ): void;
  setProjection(name: RhinoViewName, parallel: boolean): void;
  /** Adds a listener that is called whenever a camera or the size of a view has changed. */
  subscribe(listener: () => void): Stop;
  /** Redraws all views in the next frame. */
  requestRender(): void;
  ray(view: RhinoView, x: number, y: number): Ray;
  /** Returns the size of a pixel at a point of the scene. */
  pixelAt(view: RhinoView, point: Vector3): number;
  /**
   * Returns the point under the pointer on the view's construction plane, moved to pass through `through`.
   * Null if the pointer's ray misses the plane.
   */
  planePoint(view: RhinoView, x: number, y: number, through: Vector3): Vector3 | null;
  /** Captures a view. Without a name, it is the maximised view, or else Perspective. */
  capturePng(name?: RhinoViewName): Promise<Blob>;
  /** Captures only the surfaces of the model, in the perspective view. */
  captureForRender(): Promise<Blob>;
}

export interface RhinoWireHit {
  readonly id: string;
  /** The point on the line that is nearest to the pointer. */
  readonly point: Vector3;
  readonly segment: readonly [Vector3, Vector3];
}

/** The lines of all objects. */
export interface RhinoWires {
  /** Returns the nearest line within `tolerance` pixels, 6 by default. */
  pick(view: RhinoView, x: number, y: number, tolerance?: number): RhinoWireHit | null;
  /** Draws the selected lines transformed during a drag. Null resets them. */
  setSelectionMatrix(matrix: Matrix4 | null): void;
}

/** The lines of a loaded model, with the frame that converts them to the coordinates of the model. */
export interface RhinoDrawnLines {
  readonly wires: RhinoWires;
  readonly frame: RhinoFrame;
}

/** The current scene. `layered` and `wires` are null while a model is loading. */
export interface RhinoSceneRefs {
  readonly layered: PatchedScene | null;
  readonly wires: RhinoWires | null;
  readonly frame: RhinoFrame;
}

// Commands

/** A construction plane. Its points are origin + u·x + v·y. */
export interface CPlane extends RhinoPlaneAxes {
  readonly origin: RhinoPoint;
}

/** Returns the lines that preview the result of a click at a point. */
export type RhinoPreview = (point: RhinoPoint) => readonly (readonly RhinoPoint[])[];

/** State of the running command. `name` is null if there is none. */
export interface RhinoRunnerState {
  readonly name: string | null;
  readonly prompt: string;
  readonly base: RhinoPoint | null;
  readonly preview: RhinoPreview | null;
  /** Object snap for the next point only. */
  readonly snap: RhinoSnapKind | null;
  /** Start of the outline that is being drawn, once a click there can close it. */
  readonly start: RhinoPoint | null;
  /** Unit vector of the line through `base` on which the next point lies, such as for a height. */
  readonly axis: RhinoPoint | null;
  readonly distance?: number | undefined;
  /** Typed first side of a rectangle, along the x-axis of the construction plane. */
  readonly side?: number | undefined;
  /** Angle constraint for the next point, in degrees. */
  readonly angle?: number | undefined;
}

export interface RhinoPointQuestion {
  readonly prompt: string;
  readonly base?: RhinoPoint;
  readonly preview?: RhinoPreview;
  /** Start of an outline. A click near it and the typed text "c" both return this point. */
  readonly start?: RhinoPoint | undefined;
  /** Unit vector of the line through `base` on which clicked points lie. */
  readonly axis?: RhinoPoint;
  /** Whether a typed number sets a point at that distance from the base. */
  readonly typedDistance?: boolean;
  /**
   * Whether the point is the opposite corner of a rectangle. Two typed numbers then are its sides. The prompt
   * that follows the first one is given here.
   */
  readonly typedSides?: string;
}

/** Questions that a command can ask the user. They are rejected once the command has been cancelled. */
export interface RhinoQuestions {
  getPoint(question: RhinoPointQuestion): Promise<RhinoPoint>;
  /** Asks for one of several points. Returns null after Enter, and "undo" to take back the last one. */
  getNextPoint(question: RhinoPointQuestion): Promise<RhinoPoint | 'undo' | null>;
  /** Asks for a number, which the user can also show with points. Returns the first of them. */
  getNumberOrPoint(question: RhinoPointQuestion, fallback: number): Promise<number | RhinoPoint>;
  /** Like `getNumberOrPoint`, for a length in the model's unit. The user can also type other units. */
  getLengthOrPoint(question: RhinoPointQuestion, fallback: number): Promise<number | RhinoPoint>;
  /** Waits until the user has selected objects. */
  getObjects(prompt: string): Promise<void>;
}

/** Runs one command at a time, and passes clicks and typed values to it. */
export interface RhinoRunner {
  readonly running: boolean;
  /** Whether the command is waiting for input. Otherwise it is working. */
  readonly asks: boolean;
  readonly wantsPoint: boolean;
  run(name: string, procedure: (ask: RhinoQuestions) => Promise<void>): Promise<void>;
  /**
   * Handles an input once all earlier ones are done. Rhino may still be computing the point of the last click.
   * Inputs that wait when the command ends are ignored.
   */
  inOrder(input: () => unknown): Promise<void>;
  click(point: RhinoPoint): void;
  /** Returns the point that a click would produce, with the typed distance and angle applied. */
  constrain(point: RhinoPoint): RhinoPoint;
  /** Takes back the last point, or cancels the command if it can't continue without it. */
  undo(): void;
  /** Returns a point on the nearer axis of a plane through the last point, as long as the command allows it. */
  straighten(point: RhinoPoint, plane: CPlane): RhinoPoint;
  /** Passes typed text to the command. Empty text means Enter. Returns whether the text was valid. */
  submit(text: string): boolean;
  cancel(): void;
}

/** The functions of a tab that commands can use. */
export interface RhinoCommandContext {
  readonly runner: RhinoRunner;
  /** Returns the construction plane of the active view. */
  plane(): CPlane;
  readonly edit: RhinoEdits['run'];
  readonly now: RhinoEdits['now'];
  selection(): readonly string[];
  /** Returns the lines with which objects are drawn. */
  linesOf(ids: readonly string[]): readonly (readonly RhinoPoint[])[];
  /** Selects objects in the tab, and in Rhino if the document is open there. */
  select(ids: Iterable<string>): void;
  /** Undoes the last edit. While a command is waiting for input, takes back its last point instead. */
  undo(): unknown;
  /** Undoes an edit even while a command is waiting for input. */
  readonly undoEdit: RhinoEdits['undo'];
  /** Repeats the edit that was undone. Does nothing while a command is waiting for input. */
  redo(): unknown;
  readonly save: () => Promise<unknown>;
  zoomExtents(): void;
  zoomSelected(): void;
  selectAll(): void;
}

/** Starts commands from typed text, toolbar buttons and keys. */
export interface RhinoCommands {
  /** Starts a command. Returns false if the viewer has no command of this name. */
  start(name: string): boolean;
  /** Handles text from the command line. Empty text means Enter. */
  submit(text: string): void;
}

export interface RhinoSnapHit {
  readonly point: RhinoPoint;
  readonly kind: RhinoSnapKind;
  /** Position in the view, in pixels. */
  readonly x: number;
  readonly y: number;
  /** The object, or null for the start of the outline that is being drawn. */
  readonly id: string | null;
}

/** The kinds of points to which the pointer snaps. The running command can ask for another kind. */
export interface RhinoSnapSettings {
  readonly osnaps: ReadonlySet<RhinoSnapKind>;
  readonly runner: Pick<RhinoRunnerState, 'snap' | 'base' | 'start'>;
}

export interface RhinoSnapFinder {
  /** Reports that Rhino has returned the points of an object, so that `find` may now return another one. */
  readonly loaded: Notice;
  /** Removes objects from the cache after they have changed. */
  forget(ids: Iterable<string>): void;
  /** Empties the cache, and ignores the response to a request that was already sent. */
  forgetAll(): void;
  /** Returns the snap point at a position in a view. */
  find(
    view: RhinoView,
    x: number,
    y: number,
    drawn: RhinoDrawnLines,
    settings: RhinoSnapSettings,
  ): RhinoSnapHit | null;
}

// Edits

export type RhinoOutcome = EditOutcome<RhinoOpsReply>;

export interface RhinoEdits {
  /**
   * Sends the operations as one batch. Rhino refuses them if somebody else has changed their objects after
   * `since`, which is the state that the tab shows by default.
   */
  run(label: string, operations: readonly RhinoOp[], since?: RhinoExpectation | null): Promise<RhinoOutcome>;
  /** Returns the state of the document that the tab shows, to pass it to `run` once the user has finished. */
  now(): RhinoExpectation | null;
  /**
   * Waits for data that an edit needs before it can be sent. Meanwhile, saving waits too, and the user can't undo
   * anything, because that would be an older edit.
   */
  prepare<Data>(reading: Promise<Data>): Promise<Data>;
  /**
   * Undoes an edit, by default the last one. Waits for an edit that Rhino has not finished, discards one that has
   * not been sent, and does nothing if somebody else has changed the document since.
   */
  undo(edit?: Promise<RhinoOutcome>): Promise<EditOutcome>;
  redo(): Promise<EditOutcome>;
  save(): Promise<EditOutcome>;
  applyPending(): Promise<void>;
  /** Reports that Rhino could not accept an edit, and offers to retry until the user responds. */
  offerRetry(message: string, again: () => void): void;
}

/** An edit that waits until Rhino can accept it. */
export interface RhinoQueuedEdit extends WaitingEdit {
  readonly operations: readonly RhinoOp[];
  readonly waitsFor: 'agent' | 'command';
  /** Length in metres of the document's unit when the user made the edit. */
  readonly unit?: number | null;
  /** Session in which the document was open when the user made the edit. */
  readonly session?: string | null;
}

// State of a tab

export interface RhinoHistoryLine {
  readonly text: string;
  readonly kind: 'output' | 'input' | 'error';
}

/** The purpose of the next click in a view, as requested by a panel. */
export type RhinoPlacing = 'match' | 'match-material' | 'camera' | 'target' | 'focus';

export interface RhinoDocState {
  readonly src: string;
  /**
   * "live" means that the document is open in Rhino. "file" means that the saved file is shown, which is
   * read-only.
   */
  readonly tier: 'loading' | 'live' | 'file';
  readonly error: string | null;
  /** Latest revision up to which `objects` contains every change. Null for the saved file. */
  readonly revision: string | null;
  readonly catalog: RhinoCatalog | null;
  readonly objects: ReadonlyMap<string, RhinoObject>;
  /** Whether a layer is hidden in this tab only. Used while the saved file is shown. */
  readonly localHiddenLayers: ReadonlyMap<string, boolean>;
  readonly selected: ReadonlySet<string>;
  readonly hovered: string | null;
  /** Objects deleted here that Rhino has not deleted yet. */
  readonly optimisticHidden: ReadonlySet<string>;
  readonly live: RhinoLiveState | null;
  /** The command that is running in Rhino's own window. */
  readonly command: RhinoCommandState | null;
  /** Queued edits, as published by `edits`. */
  readonly pending: readonly RhinoQueuedEdit[];
  readonly runner: RhinoRunnerState;
  /** The last 200 lines of the command history. */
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

/** Actions of the store. Each one updates the state in a single step. */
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
  /** Shows hidden objects again. */
  clearOptimistic(ids: Iterable<string>): void;
  setPending(edits: readonly RhinoQueuedEdit[]): void;
  setError(error: string | null): void;
  setPlacing(placing: RhinoPlacing | null): void;
  setSafeFrame(settings: RhinoPanels['safe_frame'] | null): void;
  setFocusPoint(point: RhinoPoint | null): void;
}

export type RhinoDocStore = ReadonlyStore<RhinoDocState & RhinoDocActions>;

// Viewer

export interface RhinoEditor {
  readonly src: string;
  readonly store: RhinoDocStore;
  readonly edits: RhinoEdits;
  readonly runner: RhinoRunner;
  readonly commands: RhinoCommands;
  readonly context: RhinoCommandContext;
  readonly snaps: RhinoSnapFinder;
  /** Returns the current scene. `sceneChanged` reports changes. */
  scene(): RhinoSceneRefs;
  readonly sceneChanged: Notice;
  /** Returns the 3D views, or null while the tab is hidden. Components use `useRhinoEngine` to be updated. */
  engine(): RhinoEngine | null;
  readonly engineChanged: Notice;
  /** Sets the field that receives text typed over the views. */
  bindCommandInput(input: HTMLInputElement): Stop;
}

/** A bar at an edge of the views. */
export interface RhinoBar {
  readonly id: string;
  readonly dock: 'top' | 'right' | 'bottom';
  readonly Component: ComponentType;
}
