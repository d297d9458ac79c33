import type { PlanPoint } from '../../../shared/cad/plan';
import { planToScreen } from '../draw/screen';
import type { PlanPointer, PlanView, ScreenBox, ScreenPoint } from '../planTypes';

/** Translates pointer events on the plan into states and steps, from press to release. */

/** Distance in CSS pixels that the pointer may move during a click. */
const CLICK_REACH = 4;

const LEFT = 0;
const MIDDLE = 1;
const RIGHT = 2;

/**
 * A selection box that is being drawn. Its first corner stays at the same place in the plan during panning
 * and zooming.
 */
export interface OpenBox {
  readonly corner: PlanPoint;
  readonly to: ScreenPoint;
}

interface Press {
  readonly press: PlanPointer;
  /** Whether the pointer has moved farther than a click allows. */
  readonly moved: boolean;
}

export type Drag =
  /** `last` is the pointer position up to which the plan has been panned. */
  | (Press & { readonly kind: 'pan'; readonly last: ScreenPoint })
  | (Press & { readonly kind: 'box' })
  /** `late` means that the tool has not yet received the press. */
  | (Press & { readonly kind: 'tool'; readonly late: boolean });

export interface GestureState {
  readonly drag: Drag | null;
  /** The first corner of a box that is drawn with two clicks. */
  readonly corner: { readonly at: PlanPoint; readonly additive: boolean } | null;
}

export const AT_REST: GestureState = { drag: null, corner: null };

export interface GestureRules {
  /** Whether the left button belongs to a tool. */
  readonly tool: boolean;
  /** Whether dragging draws a selection box instead of panning. */
  readonly boxes: boolean;
}

/** What the canvas must do in response to a pointer event. */
export type GestureStep =
  | { readonly kind: 'nothing' }
  | { readonly kind: 'hover'; readonly box: OpenBox | null }
  | { readonly kind: 'pan'; readonly by: ScreenPoint }
  | { readonly kind: 'box'; readonly box: OpenBox }
  | { readonly kind: 'tool-down' }
  | { readonly kind: 'tool-up'; readonly late: boolean }
  | { readonly kind: 'take'; readonly box: OpenBox; readonly additive: boolean }
  | { readonly kind: 'click'; readonly additive: boolean }
  | { readonly kind: 'context-click' };

export interface Gesture {
  readonly state: GestureState;
  readonly step: GestureStep;
}

const NOTHING: GestureStep = { kind: 'nothing' };

export function pressed(state: GestureState, press: PlanPointer, rules: GestureRules): Gesture {
  const start = (drag: Drag, step = NOTHING): Gesture => ({ state: { ...state, drag }, step });
  const isLeft = press.button === LEFT;
  if (rules.tool && isLeft) {
    return start({ kind: 'tool', press, moved: false, late: false }, { kind: 'tool-down' });
  }
  // After the first click of a two-click box, a drag continues that box.
  if (isLeft && (rules.boxes || state.corner)) return start({ kind: 'box', press, moved: false });
  const panButtons = rules.boxes || rules.tool ? [MIDDLE, RIGHT] : [LEFT, MIDDLE];
  if (!panButtons.includes(press.button)) return { state, step: NOTHING };
  return start({ kind: 'pan', press, moved: false, last: press.screen });
}

/**
 * Handles a pointer move. `takesDrag` returns whether a tool takes over a drag that would otherwise draw a
 * box.
 */
export function moved(
  state: GestureState,
  pointer: PlanPointer,
  takesDrag: (press: PlanPointer) => boolean,
): Gesture {
  const { drag, corner } = state;
  if (!drag) {
    return { state, step: { kind: 'hover', box: corner && { corner: corner.at, to: pointer.screen } } };
  }
  const dx = pointer.screen.x - drag.press.screen.x;
  const dy = pointer.screen.y - drag.press.screen.y;
  const startsNow = !drag.moved && Math.hypot(dx, dy) > CLICK_REACH;
  if (drag.kind === 'box' && startsNow && !corner && takesDrag(drag.press)) {
    return {
      state: { corner, drag: { kind: 'tool', press: drag.press, moved: true, late: true } },
      step: NOTHING,
    };
  }
  const next = startsNow ? { ...drag, moved: true } : drag;
  const after = (step: GestureStep, changed: Drag = next): Gesture => ({
    state: { corner, drag: changed },
    step,
  });
  if (next.kind === 'tool') return after({ kind: 'hover', box: null });
  if (next.kind === 'box' && (next.moved || corner)) {
    return after({ kind: 'box', box: { corner: corner?.at ?? next.press.plan, to: pointer.screen } });
  }
  if (next.kind === 'pan' && next.moved) {
    const by = { x: pointer.screen.x - next.last.x, y: pointer.screen.y - next.last.y };
    return after({ kind: 'pan', by }, { ...next, last: pointer.screen });
  }
  return after(NOTHING);
}

export function released(state: GestureState, pointer: PlanPointer): Gesture {
  const { drag, corner } = state;
  const isLeft = pointer.button === LEFT;
  const rest = (step: GestureStep, left = corner): Gesture => ({ state: { drag: null, corner: left }, step });
  if (drag?.kind === 'tool') return rest({ kind: 'tool-up', late: drag.late });
  if (pointer.button === RIGHT && !drag?.moved) return rest({ kind: 'context-click' });
  if (!drag) return rest(NOTHING);
  if (isLeft && corner) {
    const box = { corner: corner.at, to: pointer.screen };
    return rest({ kind: 'take', box, additive: corner.additive || pointer.shift }, null);
  }
  if (drag.kind === 'box' && drag.moved) {
    const box = { corner: drag.press.plan, to: pointer.screen };
    return rest({ kind: 'take', box, additive: drag.press.shift }, null);
  }
  if (drag.moved || !isLeft) return rest(NOTHING);
  return rest({ kind: 'click', additive: drag.press.shift });
}

/** Returns the box in CSS pixels, from its first corner to the pointer. */
export function boxOnScreen({ corner, to }: OpenBox, view: PlanView): ScreenBox {
  const [x0, y0] = planToScreen(view, corner);
  return { x0, y0, x1: to.x, y1: to.y };
}
