import type { PlanPoint } from '../../../shared/cad/plan';
import type { HighlightLook } from '../draw/highlights';
import type { DrawingSurface } from '../draw/screen';
import type { PlanPointer, PlanScene, PlanView, ScreenBox, ToolPointerHandlers } from '../planTypes';

/** Direction in which a box was drawn: to the left or to the right. */
export type BoxDirection = 'rtl' | 'ltr';

export interface PlanCanvasProps {
  readonly scene: PlanScene | null;
  /** The initial view. By default, the whole plan is shown. */
  readonly firstView?: PlanView | null;
  /**
   * The element that the owner highlights as hovered. `onHover` is called when the pointer is on a different
   * one.
   */
  readonly hovered?: string | null;
  readonly selected?: ReadonlySet<string>;
  onHover?(guid: string | null): void;
  /** Called after a click. The return value "box" starts a selection box that a second click completes. */
  onPick?(guid: string | null, additive: boolean, pointer: PlanPointer): 'box' | undefined;
  /** Whether dragging selects instead of panning. */
  readonly areaSelect?: boolean;
  onPickMany?(guids: readonly string[], additive: boolean): void;
  /** Called after every frame. */
  onViewChange?(): void;
  /** Called after each frame to draw over the plan. */
  overlay?(surface: DrawingSurface): void;
  readonly pointerMode?: 'default' | 'tool';
  readonly onToolPointer?: ToolPointerHandlers;
  readonly cursor?: string | null;
  /** Called when an element is double-clicked. Returns whether it handled the double click. */
  onElementDoubleClick?(guid: string): boolean;
  /** Called after a double click. Without this callback, a double click shows the whole plan. */
  onDoubleClickAt?(pointer: PlanPointer): void;
  /** Style of the selection and the selection boxes; see `HighlightLook`. */
  readonly highlight?: HighlightLook['style'];
  /** Whether dragging draws a selection box even without `areaSelect`. */
  readonly boxes?: boolean;
  /** Whether two fingers on a touchpad pan instead of zooming. */
  readonly scrolls?: boolean;
  onHoverMove?(pointer: PlanPointer): void;
  /** Called before a drag draws a box. Returns true if the tool takes over the drag. */
  onDragStart?(pointer: PlanPointer): boolean;
  onContextClick?(pointer: PlanPointer): void;
  onBoxPending?(pending: boolean): void;
  readonly paper?: 'theme' | 'light';
  readonly grid?: boolean;
  readonly zoomSensitivity?: number;
  pickHit?(scene: PlanScene, point: PlanPoint, scale: number): string | null;
  /** Returns the elements that an area selects. `final` is true once the box is complete. */
  areaTake?(
    scene: PlanScene,
    corners: readonly PlanPoint[],
    direction: BoxDirection,
    final: boolean,
  ): readonly string[];
  areaLine?(direction: BoxDirection): 'inside' | 'touch';
}

export interface PlanCanvasHandle {
  /**
   * Fits the main part of the plan into the view, and everything the next time, so that users find elements
   * far away and can return from them.
   */
  fit(): void;
  /** Returns the visible area of these elements, or null if none is visible. */
  screenBoundsOf(guids: readonly string[]): ScreenBox | null;
  screenToPlan(x: number, y: number): PlanPoint;
  planToScreen(point: PlanPoint): [x: number, y: number];
  redraw(): void;
  cancelBox(): void;
  view(): PlanView;
  /**
   * Returns the view that the user chose by panning or zooming, or null while the main part of the plan is
   * fitted.
   */
  chosenView(): PlanView | null;
  areaElements(corners: readonly PlanPoint[], direction: BoxDirection, final?: boolean): readonly string[];
  setPreview(guids: ReadonlySet<string> | null): void;
  capturePng(): Promise<Blob>;
}
