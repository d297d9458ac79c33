import type { StoreApi } from 'zustand/vanilla';
import type { PlanPointer } from '../../../plans/planTypes';
import { planPointer } from '../../../plans/testing/planPointer';
import type { DrawingToolSession } from '../../../plans/tools/DrawingToolSession';
import type { ToolUiState } from '../../../plans/tools/toolTypes';

/** Number of pixels per metre. */
const SCALE = 100;

type Held = Partial<Pick<PlanPointer, 'shift' | 'alt' | 'ctrl' | 'hit'>>;

/** Operates the drawing tools of an editor in tests, without a visible plan. */
export abstract class PlanHand<State extends { readonly toolUi: ToolUiState | null }> {
  /** Time of the next events in ms. Two clicks at the same time and place are a double click. */
  time = 0;

  abstract readonly store: Pick<StoreApi<State>, 'getState'>;
  abstract readonly tools: Pick<DrawingToolSession<State>, 'handlers' | 'onKey' | 'bindCanvas'>;

  /** Must be called once `tools` has been set. */
  protected holdPlan(): void {
    const view = { scale: SCALE, ox: 0, oy: 0 };
    this.tools.bindCanvas({ view: () => view, redraw: () => {}, scene: () => null });
  }

  pointer(x: number, y: number, held: Held = {}): PlanPointer {
    return planPointer(x, y, SCALE, { time: this.time, ...held });
  }

  move(x: number, y: number, held: Held = {}): void {
    this.tools.handlers.move(this.pointer(x, y, held));
  }

  press(x: number, y: number, held: Held = {}): void {
    this.move(x, y, held);
    this.tools.handlers.down(this.pointer(x, y, held));
  }

  release(x: number, y: number, held: Held = {}): void {
    this.tools.handlers.up(this.pointer(x, y, held));
  }

  click(...points: readonly (readonly [x: number, y: number])[]): void {
    for (const [x, y] of points) {
      this.press(x, y);
      this.release(x, y);
    }
  }

  key(...keys: readonly string[]): void {
    for (const key of keys) this.tools.onKey({ key } as KeyboardEvent);
  }

  /** Hint of the running tool in the status bar. */
  get hint(): string | undefined {
    return this.store.getState().toolUi?.hint;
  }
}
