import type { PlanPoint } from '../../../shared/cad/plan';
import type { HighlightLook } from '../draw/highlights';
import type { DrawingContext } from '../draw/screen';
import type {
  PlanPaper,
  PlanPointer,
  PlanScene,
  PlanView,
  ScreenBox,
  ToolPointerHandlers,
} from '../planTypes';

/** Which way a box was drawn: to the left, or to the right. */
export type BoxDirection = 'rtl' | 'ltr';

export interface PlanCanvasProps {
  readonly scene: PlanScene | null;
  /** Where to begin; the whole plan when absent. */
  readonly firstView?: PlanView | null;
  /** What the owner shows as hovered; `onHover` tells when the pointer is on something else. */
  readonly hovered?: string | null;
  readonly selected?: ReadonlySet<string>;
  onHover?(guid: string | null): void;
  /** A click. The answer "box" makes it the first corner of a box that a second click closes. */
  onPick?(guid: string | null, additive: boolean, pointer: PlanPointer): 'box' | undefined;
  /** Dragging selects instead of moving the plan. */
  readonly areaSelect?: boolean;
  onPickMany?(guids: readonly string[], additive: boolean): void;
  /** After every frame. */
  onViewChange?(): void;
  /** Draws over each frame. */
  overlay?(ctx: DrawingContext, view: PlanView, ratio: number, paper: PlanPaper): void;
  readonly pointerMode?: 'default' | 'tool';
  readonly onToolPointer?: ToolPointerHandlers;
  readonly cursor?: string | null;
  /** Answers whether it did something about it. */
  onElementDoubleClick?(guid: string): boolean;
  /** Without it, a double click shows the whole plan. */
  onDoubleClickAt?(pointer: PlanPointer): void;
  /** How the selection and its boxes look; see `HighlightLook`. */
  readonly highlight?: HighlightLook['style'];
  /** Dragging draws a box also without `areaSelect`. */
  readonly boxes?: boolean;
  /** Two fingers on a touchpad move the plan instead of zooming it. */
  readonly scrolls?: boolean;
  onHoverMove?(pointer: PlanPointer): void;
  /** Offered a drag that would draw a box; true gives it to the tool. */
  onDragStart?(pointer: PlanPointer): boolean;
  onContextClick?(pointer: PlanPointer): void;
  onBoxPending?(pending: boolean): void;
  readonly paper?: 'theme' | 'light';
  readonly grid?: boolean;
  readonly zoomSensitivity?: number;
  pickHit?(scene: PlanScene, point: PlanPoint, scale: number): string | null;
  /** What an area takes, given by its corners; final when the box is closed. */
  areaTake?(
    scene: PlanScene,
    corners: readonly PlanPoint[],
    direction: BoxDirection,
    final: boolean,
  ): readonly string[];
  areaLine?(direction: BoxDirection): 'inside' | 'touch';
}

export interface PlanCanvasHandle {
  fit(): void;
  /** Where these elements can be seen; null when they can't. */
  screenBoundsOf(guids: readonly string[]): ScreenBox | null;
  screenToPlan(x: number, y: number): PlanPoint;
  planToScreen(point: PlanPoint): [x: number, y: number];
  redraw(): void;
  cancelBox(): void;
  view(): PlanView;
  /** Null as long as the whole plan is shown, in whatever size. */
  chosenView(): PlanView | null;
  areaElements(corners: readonly PlanPoint[], direction: BoxDirection, final?: boolean): readonly string[];
  setPreview(guids: ReadonlySet<string> | null): void;
  capturePng(): Promise<Blob>;
}
