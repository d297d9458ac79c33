import type { PlanPoint, PlanStory } from '../../../shared/cad/plan';
import type { DrawingContext } from '../draw/screen';
import type { PlanPaper, PlanPointer, PlanScene, PlanView } from '../planTypes';
import type { SnapIndex } from '../snap/SnapIndex';
import type { ExtraSnap, SnapCandidate, SnapContext, SnapPrefs, SnapResult } from '../snap/snapTypes';

/** How an editor's drawing tools and the session that runs them meet. `State` is the editor's store. */

export interface ToolSpec<State> {
  readonly tool: string;
  readonly ribbonId: string;
  readonly label: string;
  create(context: ToolContext, spec: ToolSpec<State>): DrawingTool<State>;
}

/** A pointer event, snapped. */
export interface ToolPointer extends PlanPointer {
  readonly point: PlanPoint;
  readonly raw: PlanPoint;
  /** Null when nothing was to be snapped. */
  readonly snap: SnapResult | null;
}

export interface ToolOverlay {
  readonly ctx: DrawingContext;
  readonly view: PlanView;
  readonly dpr: number;
  readonly paper: PlanPaper;
  readonly scene: PlanScene | null;
}

export interface ToolUi {
  readonly phase?: string;
  readonly hint: string;
  readonly warning?: string | null;
  /** How many pieces were placed in a row. */
  readonly chain?: number;
}

export interface DrawingTool<State> {
  readonly spec: ToolSpec<State>;
  /** Answers why it can't be used, if so. */
  start(): string | undefined;
  down(pointer: ToolPointer): void;
  move(pointer: ToolPointer): void;
  up(pointer: ToolPointer): void;
  /** "exit" ends the tool; anything else means that it went back a step. */
  escape(): 'exit' | 'consumed';
  /** True when it used the key. */
  key(event: KeyboardEvent): boolean;
  /** The last fixed point. With one, lengths can be typed. */
  anchor(): PlanPoint | null;
  overlay(overlay: ToolOverlay): void;
  ui(): ToolUi;
  dispose(): void;

  /** What can be typed once there is an anchor. Without it, a length. */
  readonly types?: 'angle';
  /** Does what a click where the typed value leads would do; returns false if there is no direction to go in. */
  commitTyped?(value: number): boolean;
  /** Returns a point in the direction that a typed length takes, unless that is simply towards the pointer. */
  typedTowards?(pointer: PlanPoint): PlanPoint | null;
  tab?(): boolean;
  extraSnaps?(): readonly ExtraSnap[];
  snapFilter?(candidate: SnapCandidate): boolean;
  readonly noSnaps?: boolean;
  onStoreChange?(state: State, previous: State): void;
  command?(id: string): void;
  /** What OK in its dialog does. */
  ok?(): void;
  /** Undefined for a command that is not its own. */
  pressed?(id: string): boolean | undefined;
}

/** What a tool gets from the session. */
export interface ToolContext {
  canvas(): ToolCanvasBinding | null;
  snaps(force?: boolean): SnapIndex | null;
  story(): PlanStory | null;
  typed(): string | null;
  /** The typed value in metres or degrees; null while nothing is typed, or nothing that is one. */
  typedValue(): number | null;
  publish(): void;
  redraw(): void;
  /** Notes what it placed. */
  placed(guids: readonly string[]): void;
  exit(): void;
}

export interface ToolCanvasBinding {
  view(): PlanView;
  redraw(): void;
  scene(): PlanScene | null;
}

/** What the session needs of the editor. */
export interface ToolHost<State> {
  story(): PlanStory | null;
  snaps(story: PlanStory, onReady: () => void, force: boolean): SnapIndex | null;
  snapPrefs(): SnapPrefs;
  guideLines?(): SnapContext['guideLines'];
  /** False after it has told the user why not. */
  canStart(spec: ToolSpec<State>): boolean;
  makeTool(spec: ToolSpec<State>, context: ToolContext): DrawingTool<State>;
  publishUi(state: ToolUiState): void;
  setTool(tool: string | null): void;
  toolRunning(state: State): boolean;
  setLastPlaced(guids: readonly string[]): void;
  selectPlaced(guids: readonly string[]): void;
  subscribe(listener: (state: State, previous: State) => void): () => void;
}

/** What the editor shows of a running tool. */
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
