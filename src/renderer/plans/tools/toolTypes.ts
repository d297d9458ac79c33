import type { PlanPoint, PlanStory } from '../../../shared/cad/plan';
import type { DrawingSurface } from '../draw/screen';
import type { PlanPointer, PlanScene, PlanView } from '../planTypes';
import type { SnapIndex } from '../snap/SnapIndex';
import type { ExtraSnap, SnapCandidate, SnapContext, SnapPrefs, SnapResult } from '../snap/snapTypes';

/**
 * The interface between drawing tools and the session that runs them. `State` is the state of the editor's
 * store.
 */

export interface ToolSpec<State> {
  readonly tool: string;
  readonly ribbonId: string;
  readonly label: string;
  create(context: ToolContext, spec: ToolSpec<State>): DrawingTool<State>;
}

/** A pointer event with its snapped point. */
export interface ToolPointer extends PlanPointer {
  readonly point: PlanPoint;
  readonly raw: PlanPoint;
  /** Null if snapping doesn't apply to this event. */
  readonly snap: SnapResult | null;
}

export interface ToolUi {
  readonly phase?: string;
  readonly hint: string;
  readonly warning?: string | null;
  /** Number of segments placed one after another so far. */
  readonly chain?: number;
}

export interface DrawingTool<State> {
  readonly spec: ToolSpec<State>;
  /** Starts the tool. Returns the reason if the tool can't be used. */
  start(): string | undefined;
  down(pointer: ToolPointer): void;
  move(pointer: ToolPointer): void;
  up(pointer: ToolPointer): void;
  /** Goes back one step. Returns "exit" if there was none, which ends the tool. */
  escape(): 'exit' | 'consumed';
  /** Handles a key. Returns whether it was used. */
  key(event: KeyboardEvent): boolean;
  /** Returns the last fixed point. If there is one, the user can type a length. */
  anchor(): PlanPoint | null;
  /** Draws over the plan. `scene` is the plan below. */
  overlay(surface: DrawingSurface, scene: PlanScene | null): void;
  ui(): ToolUi;
  dispose(): void;

  /** The kind of value that the user can type once there is an anchor. A length by default. */
  readonly types?: 'angle';
  /** What the tool draws, and its minimum length in metres. A shorter typed length is refused. */
  readonly minimum?: { readonly noun: string; readonly length: number };
  /** Acts like a click at the position given by the typed value. Returns false if no direction is known. */
  commitTyped?(value: number): boolean;
  /**
   * Returns a point in the direction in which a typed length is measured. Needed only if that is not the
   * direction of the pointer.
   */
  typedTowards?(pointer: PlanPoint): PlanPoint | null;
  /**
   * Whether the next point is the opposite corner of a rectangle. The user then types its two sides in place of
   * a length: first the horizontal one.
   */
  drawsRectangle?(): boolean;
  tab?(): boolean;
  extraSnaps?(): readonly ExtraSnap[];
  snapFilter?(candidate: SnapCandidate): boolean;
  readonly noSnaps?: boolean;
  /** See `SnapContext`. */
  readonly joinsWalls?: boolean;
  onStoreChange?(state: State, previous: State): void;
  command?(id: string): void;
  /**
   * Completes what stands by itself, such as the walls of a chain. Called when the user goes on to another tool,
   * but not when the drawing is cancelled.
   */
  finish?(): void;
  /** Called when the user presses OK in the tool's dialog. */
  ok?(): void;
  /** Whether a ribbon command appears pressed, or undefined for commands of other tools. */
  pressed?(id: string): boolean | undefined;
}

/** Text that the user is typing for a side of a rectangle, or null for the side that isn't being typed. */
export interface TypedSides {
  readonly horizontal: string | null;
  readonly vertical: string | null;
}

/** The functions that the session provides to a tool. */
export interface ToolContext {
  canvas(): ToolCanvasBinding | null;
  snaps(force?: boolean): SnapIndex | null;
  story(): PlanStory | null;
  typed(): string | null;
  /** Returns what the user types for the sides of a rectangle, or null if neither side has been typed. */
  typedSides(): TypedSides | null;
  /** Returns the typed value in metres or degrees, or null if there is no valid one. */
  typedValue(): number | null;
  publish(): void;
  redraw(): void;
  /** Reports that the tool creates an element, so that the second press of a double click doesn't create another. */
  creates(): void;
  /** Reports the elements that the tool has placed. */
  placed(guids: readonly string[]): void;
  exit(): void;
}

export interface ToolCanvasBinding {
  view(): PlanView;
  redraw(): void;
  scene(): PlanScene | null;
}

/** The functions that the session needs from the editor. */
export interface ToolHost<State> {
  story(): PlanStory | null;
  snaps(story: PlanStory, onReady: () => void, force: boolean): SnapIndex | null;
  snapPrefs(): SnapPrefs;
  guideLines?(): SnapContext['guideLines'];
  /** Whether the tool can start. If not, the user has been shown the reason. */
  canStart(spec: ToolSpec<State>): boolean;
  makeTool(spec: ToolSpec<State>, context: ToolContext): DrawingTool<State>;
  publishUi(state: ToolUiState): void;
  setTool(tool: string | null): void;
  toolRunning(state: State): boolean;
  setLastPlaced(guids: readonly string[]): void;
  selectPlaced(guids: readonly string[]): void;
  /** Returns the selection. Without this function, only elements that were placed before the tool ends are selected. */
  selected?(): readonly string[];
  subscribe(listener: (state: State, previous: State) => void): () => void;
}

/** State of the running tool that the editor displays. */
export interface ToolUiState {
  readonly id: string;
  readonly ribbonId: string;
  readonly label: string;
  readonly phase: string;
  readonly hint: string;
  readonly snapLabel: string | null;
  readonly typed: string | null;
  readonly warning: string | null;
  readonly chain: number;
}
