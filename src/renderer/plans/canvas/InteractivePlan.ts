import type { PlanPoint } from '../../../shared/cad/plan';
import { boundsIsEmpty } from '../../../shared/geometry/bounds';
import { Owner } from '../../../shared/lifecycle';
import { boxSelectMode } from '../../kit/marquee';
import { LIGHT_PAPER } from '../draw/colours';
import { drawCross, drawMarquee } from '../draw/overlays';
import { hitsOf } from '../draw/pieces';
import { planToScreen, screenToPlan, toScreenPixels, wholeCanvas } from '../draw/screen';
import { elementsInBox, hitTestPlan } from '../picking';
import type { PlanPaper, PlanPointer, PlanView, ScreenBox, ScreenPoint } from '../planTypes';
import { isSlip } from '../tools/clicks';
import {
  AT_REST,
  boxOnScreen,
  type GestureRules,
  type GestureState,
  moved,
  type OpenBox,
  pressed,
  released,
} from './gestures';
import { PlanImages } from './PlanImages';
import { isSamePaper, paperOfPage } from './paper';
import type { BoxDirection, PlanCanvasHandle, PlanCanvasProps } from './planCanvasTypes';
import { viewAfterKey } from './viewAfterKey';
import { viewAfterWheel } from './viewAfterWheel';
import { emptyView, FIRST_VIEW, fittedView, onWholePixels, panned } from './viewport';

const NONE: ReadonlySet<string> = new Set();
/**
 * Time in ms that a frame may spend on drawing. The rest of its 16 ms is for the page and for compositing.
 */
const DRAWING_TIME = 8;
/** Drawing time in ms while nothing moves. A longer frame gives a sharp image sooner. */
const DRAWING_TIME_AT_REST = 30;

const directionOf = ({ x0, x1 }: ScreenBox): BoxDirection => (x1 < x0 ? 'rtl' : 'ltr');

/** A canvas with a plan that can be panned, zoomed, selected from and drawn on. */
export class InteractivePlan implements PlanCanvasHandle {
  readonly #canvas: HTMLCanvasElement;
  readonly #owner = new Owner('plan canvas');
  readonly #pictures = new PlanImages();
  #props: PlanCanvasProps;
  #paper: PlanPaper = LIGHT_PAPER;
  #view = FIRST_VIEW;
  #drawnView = FIRST_VIEW;
  #hasFitted = false;
  /** The view that resulted from fitting, while the user has not panned or zoomed. Compared by identity. */
  #fittedView: PlanView | null = null;
  /** Whether the fitted view includes the elements that lie far from all others. */
  #showsDistant = false;
  /** Whether to fit the plan once the tool is finished, because the canvas was resized during its use. */
  #needsFit = false;

  /** Position of the canvas in the window, once it has a size. */
  #position: ScreenPoint | null = null;
  /**
   * Whether the pointer has moved over the canvas. Until then, a resize may fit the plan even while a tool is
   * active.
   */
  #hasPointer = false;

  #gesture: GestureState = AT_REST;
  /** Time in ms at which a tool took over the current drag. */
  #dragTakenAt = 0;
  #box: OpenBox | null = null;
  #preview = NONE;

  /** Id of the requested animation frame, or 0. */
  #frame = 0;
  #hover: PlanPointer | null = null;
  /** Whether a cross marks the centre of the canvas, where the Enter key selects. */
  #showsCross = false;
  #boxChanged = false;
  #needsDrawing = false;

  constructor(canvas: HTMLCanvasElement, props: PlanCanvasProps) {
    this.#canvas = canvas;
    this.#props = props;
    if (props.firstView) [this.#view, this.#hasFitted] = [props.firstView, true];
    const listening = new AbortController();
    this.#owner.own(() => listening.abort());
    const { signal } = listening;
    canvas.addEventListener('pointerdown', (event) => event.isPrimary && this.#press(event), { signal });
    canvas.addEventListener('pointermove', (event) => event.isPrimary && this.#move(event), { signal });
    canvas.addEventListener('pointerup', (event) => event.isPrimary && this.#release(event), { signal });
    canvas.addEventListener('pointercancel', (event) => event.isPrimary && this.#interrupt(), { signal });
    canvas.addEventListener('pointerleave', () => this.#leave(), { signal });
    canvas.addEventListener('dblclick', (event) => this.#doubleClick(event), { signal });
    canvas.addEventListener('wheel', (event) => this.#turnWheel(event), { signal, passive: false });
    canvas.addEventListener(
      'contextmenu',
      (event) => (this.#rules.tool || this.#rules.boxes) && event.preventDefault(),
      { signal },
    );
    canvas.addEventListener('keydown', (event) => this.#pressKey(event), { signal });
    for (const type of ['pointerdown', 'blur']) {
      canvas.addEventListener(type, () => this.#setCross(false), { signal });
    }
    window.addEventListener('keydown', (event) => event.key === 'Escape' && this.#escape(event), {
      signal,
      capture: true,
    });

    // Reports a new pixel ratio, which the size of the canvas doesn't depend on.
    window.addEventListener('resize', () => this.redraw(), { signal });

    const size = new ResizeObserver(() => this.#resize());
    size.observe(canvas);
    this.#owner.own(() => size.disconnect());
    const theme = new MutationObserver(() => this.#choosePaper());
    theme.observe(document.documentElement, { attributeFilter: ['class', 'data-theme'] });
    this.#owner.own(() => theme.disconnect());
    this.#owner.own(() => cancelAnimationFrame(this.#frame));
    this.#choosePaper();
    this.#showCursor(null);
  }

  end(): void {
    this.#owner.end();
  }

  /** Replaces the props. Callbacks are read when they are called, so only visible changes request a frame. */
  setProps(props: PlanCanvasProps): void {
    const last = this.#props;
    this.#props = props;
    const changed = (...names: readonly (keyof PlanCanvasProps)[]) =>
      names.some((name) => props[name] !== last[name]);
    if (changed('areaSelect', 'cursor', 'pointerMode')) this.#showCursor(null);
    const hasNewTool = changed('pointerMode') && props.pointerMode === 'tool';
    if (hasNewTool || (last.areaSelect && !props.areaSelect)) this.cancelBox();
    if (changed('paper')) this.#choosePaper();
    // The first element drawn on an empty plan must not change the view.
    if (changed('scene') && last.scene && boundsIsEmpty(last.scene.bounds)) this.#fittedView = null;
    const canFit = this.#needsFit && !this.#rules.tool && this.#view === this.#fittedView;
    if (props.scene && (!this.#hasFitted || canFit)) this.#fitAgain();
    else if (changed('scene', 'selected', 'overlay', 'highlight', 'grid')) this.redraw();
  }

  // Methods for the owner of the canvas

  fit(): void {
    const { scene } = this.#props;
    const showsMain = this.#view === this.#fittedView && !this.#showsDistant;
    this.#showsDistant = showsMain && scene?.mainBounds !== scene?.bounds;
    this.#fitAgain();
  }

  /** Fits the same part of the plan as the last time, at first the main part. */
  #fitAgain(): void {
    const { clientWidth, clientHeight } = this.#canvas;
    const { scene } = this.#props;
    if (!scene || clientWidth === 0 || clientHeight === 0) return;
    const bounds = this.#showsDistant ? scene.bounds : scene.mainBounds;
    // An empty story keeps the view of the story shown before.
    const fitted = fittedView(bounds, clientWidth, clientHeight);
    const view = fitted ?? (this.#hasFitted ? this.#view : emptyView(clientWidth, clientHeight));
    this.#view = view;
    this.#fittedView = view;
    this.#hasFitted = true;
    this.#needsFit = false;
    this.#draw();
  }

  view(): PlanView {
    return this.#view;
  }

  chosenView(): PlanView | null {
    return this.#view === this.#fittedView && !this.#showsDistant ? null : this.#view;
  }

  screenToPlan(x: number, y: number): PlanPoint {
    return screenToPlan(this.#view, x, y);
  }

  planToScreen(point: PlanPoint): [x: number, y: number] {
    return planToScreen(this.#view, point);
  }

  screenBoundsOf(guids: readonly string[]): ScreenBox | null {
    const { scene } = this.#props;
    const { clientWidth, clientHeight } = this.#canvas;
    let x0 = Infinity;
    let y0 = Infinity;
    let x1 = -Infinity;
    let y1 = -Infinity;
    for (const { bounds } of scene ? guids.flatMap((guid) => hitsOf(scene, guid)) : []) {
      const [left, top] = this.planToScreen({ x: bounds.minX, y: bounds.maxY });
      const [right, bottom] = this.planToScreen({ x: bounds.maxX, y: bounds.minY });
      [x0, y0, x1, y1] = [Math.min(x0, left), Math.min(y0, top), Math.max(x1, right), Math.max(y1, bottom)];
    }
    const visibleBox = {
      x0: Math.max(0, x0),
      y0: Math.max(0, y0),
      x1: Math.min(clientWidth, x1),
      y1: Math.min(clientHeight, y1),
    };
    return visibleBox.x0 < visibleBox.x1 && visibleBox.y0 < visibleBox.y1 ? visibleBox : null;
  }

  redraw(): void {
    this.#needsDrawing = true;
    this.#requestFrame();
  }

  cancelBox(): void {
    if (!this.#box && !this.#gesture.corner) return;
    this.#clearBox(AT_REST);
  }

  areaElements(corners: readonly PlanPoint[], direction: BoxDirection, final = false): readonly string[] {
    const { scene, areaTake } = this.#props;
    return (scene && areaTake?.(scene, corners, direction, final)) ?? [];
  }

  setPreview(guids: ReadonlySet<string> | null): void {
    this.#preview = guids ?? NONE;
    this.redraw();
  }

  async capturePng(): Promise<Blob> {
    this.#draw(true);
    const picture = await new Promise<Blob | null>((done) => this.#canvas.toBlob(done, 'image/png'));
    if (!picture) throw new Error('Could not capture the plan');
    return picture;
  }

  // Drawing

  #requestFrame(): void {
    this.#frame ||= requestAnimationFrame(() => {
      try {
        this.#followPointer();
        this.#followBox();
      } finally {
        // Reset after both calls, so that their redraw requests are part of this frame.
        this.#frame = 0;
      }
      if (this.#needsDrawing) this.#draw();
    });
  }

  #draw(isWhole = false): void {
    this.#needsDrawing = false;
    const isAtRest = this.#drawnView === this.#view && !this.#gesture.drag;
    const time = isAtRest ? DRAWING_TIME_AT_REST : DRAWING_TIME;
    const deadline = isWhole ? Infinity : performance.now() + time;
    this.#drawnView = this.#view;
    const canvas = this.#canvas;
    const {
      scene,
      selected = NONE,
      highlight = 'tint',
      grid = true,
      overlay,
      areaLine,
      onViewChange,
    } = this.#props;
    const ratio = Math.min(2, window.devicePixelRatio || 1);
    const width = Math.round(canvas.clientWidth * ratio);
    const height = Math.round(canvas.clientHeight * ratio);
    const ctx = canvas.getContext('2d');
    if (!ctx || width === 0 || height === 0) return;
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;

    const view = onWholePixels(this.#view, ratio);
    const paper = this.#paper;
    const look = { selected, preview: this.#preview, style: highlight };
    const place = { view, paper, ratio, width, height };
    const isDone = this.#pictures.paint(ctx, { scene, grid, look }, place, deadline);

    const surface = wholeCanvas(ctx, view, ratio, paper);
    toScreenPixels(surface);
    ctx.save();
    overlay?.(surface);
    ctx.restore();
    toScreenPixels(surface);
    if (this.#box) {
      const box = boxOnScreen(this.#box, view);
      drawMarquee(surface, box, highlight, areaLine?.(directionOf(box)));
    }
    if (this.#showsCross && !this.#rules.tool) {
      drawCross(surface, canvas.clientWidth / 2, canvas.clientHeight / 2);
    }
    onViewChange?.();
    if (!isDone) this.redraw();
  }

  #resize(): void {
    const { left, top, width } = this.#canvas.getBoundingClientRect();
    const before = this.#position;
    // In a background tab the canvas has neither size nor position.
    if (width > 0) this.#position = { x: left, y: top };
    const isFitted = !this.#hasFitted || this.#view === this.#fittedView;
    const isDrawing = this.#hasPointer && (this.#rules.tool || this.#gesture.drag);
    if (this.#hasFitted && before && width > 0 && isDrawing) {
      // A notice that appears beside the plan must not shift the plan under the pointer while the user draws.
      this.#view = panned(this.#view, before.x - left, before.y - top);
      if (isFitted) this.#fittedView = this.#view;
      this.#needsFit = isFitted;
      this.#draw();
    } else if (isFitted && this.#props.scene) this.#fitAgain();
    // Drawn immediately, because the browser would stretch the old image until the next frame.
    else this.#draw();
  }

  #choosePaper(): void {
    const paper = this.#props.paper === 'light' ? LIGHT_PAPER : paperOfPage(this.#canvas);
    if (isSamePaper(paper, this.#paper)) return;
    this.#paper = paper;
    this.redraw();
  }

  #showCursor(hit: string | null): void {
    const { cursor, areaSelect } = this.#props;
    this.#canvas.style.cursor = cursor ?? (areaSelect ? 'crosshair' : hit ? 'pointer' : 'default');
  }

  #followPointer(): void {
    const pointer = this.#hover;
    this.#hover = null;
    const { scene, hovered = null, pickHit, onHover, onToolPointer, onHoverMove } = this.#props;
    if (!pointer) return;
    const hit = this.#pick(pointer.plan);
    if (scene && hit !== hovered) onHover?.(hit);
    this.#showCursor(hit);
    if (this.#rules.tool) {
      onToolPointer?.move({ ...pointer, hit: pickHit ? this.#hitTest(pointer.plan) : hit });
    }
    onHoverMove?.({ ...pointer, button: 0, buttons: 0, shift: false, ctrl: false, alt: false, hit });
  }

  #followBox(): void {
    if (!this.#boxChanged || !this.#box) return;
    this.#boxChanged = false;
    this.setPreview(new Set(this.#elementsIn(this.#box, false)));
  }

  // Pointer, wheel and keyboard

  get #rules(): GestureRules {
    const { pointerMode, onToolPointer, areaSelect = false, boxes = false } = this.#props;
    return {
      tool: pointerMode === 'tool' && onToolPointer !== undefined,
      boxes: areaSelect || boxes,
    };
  }

  #pointerOf(event: MouseEvent): PlanPointer {
    const { left, top } = this.#canvas.getBoundingClientRect();
    const screen = { x: event.clientX - left, y: event.clientY - top };
    return {
      screen,
      plan: this.screenToPlan(screen.x, screen.y),
      button: event.button,
      buttons: event.buttons,
      shift: event.shiftKey,
      ctrl: event.ctrlKey || event.metaKey,
      alt: event.altKey,
      hit: null,
      time: event.timeStamp,
    };
  }

  #hitTest(point: PlanPoint): string | null {
    const { scene } = this.#props;
    return scene && hitTestPlan(scene, point, this.#view.scale);
  }

  #pick(point: PlanPoint): string | null {
    const { scene, pickHit } = this.#props;
    return scene && pickHit ? pickHit(scene, point, this.#view.scale) : this.#hitTest(point);
  }

  #press(event: PointerEvent): void {
    const pointer = this.#pointerOf(event);
    const { state, step } = pressed(this.#gesture, pointer, this.#rules);
    this.#setGesture(state);
    if (state.drag) this.#canvas.setPointerCapture(event.pointerId);
    if (step.kind === 'tool-down') {
      this.#props.onToolPointer?.down({ ...pointer, hit: this.#hitTest(pointer.plan) });
    }
  }

  #move(event: PointerEvent): void {
    this.#hasPointer = true;
    const pointer = this.#pointerOf(event);
    const takesDrag = (press: PlanPointer) =>
      this.#props.onDragStart?.({ ...press, button: 0, hit: null }) === true;
    const { drag } = this.#gesture;
    const { state, step } = moved(this.#gesture, pointer, takesDrag);
    if (state.drag?.kind === 'tool' && drag?.kind !== 'tool') this.#dragTakenAt = pointer.time;
    this.#setGesture(state);
    if (step.kind === 'pan') {
      this.#view = panned(this.#view, step.by.x, step.by.y);
      this.redraw();
    }
    if ((step.kind === 'hover' || step.kind === 'box') && step.box) {
      this.#box = step.box;
      this.#boxChanged = true;
      this.redraw();
    }
    if (step.kind === 'hover') {
      this.#hover = pointer;
      this.#requestFrame();
    }
  }

  #release(event: PointerEvent): void {
    const pointer = this.#pointerOf(event);
    const { drag } = this.#gesture;
    const { state, step } = released(this.#gesture, pointer);
    const { onToolPointer, onContextClick, onPickMany } = this.#props;
    switch (step.kind) {
      case 'tool-up': {
        this.#setGesture(state);
        const dragTime = pointer.time - this.#dragTakenAt;
        if (step.late && drag && isSlip(drag.press.screen, pointer.screen, dragTime)) {
          if (onToolPointer?.slip) onToolPointer.slip();
          else onToolPointer?.cancel();
          return;
        }
        const release = { ...pointer, hit: this.#hitTest(pointer.plan) };
        if (step.late) onToolPointer?.down(release);
        onToolPointer?.up(release);
        return;
      }
      case 'take': {
        const taken = this.#elementsIn(step.box, true);
        this.#clearBox(state);
        onPickMany?.(taken, step.additive);
        return;
      }
      case 'context-click':
        this.#setGesture(state);
        onContextClick?.({ ...pointer, hit: this.#pick(pointer.plan) });
        return;
      case 'click':
        this.#setGesture(state);
        this.#click(pointer, step.additive);
        return;
      default:
        this.#setGesture(state);
    }
  }

  #click(pointer: PlanPointer, additive: boolean): void {
    const { scene, onPick } = this.#props;
    if (!scene) return;
    const hit = this.#pick(pointer.plan);
    if (onPick?.(hit, additive, { ...pointer, hit }) !== 'box') return;
    this.#setGesture({ drag: null, corner: { at: pointer.plan, additive } });
  }

  #interrupt(): void {
    const wasTool = this.#gesture.drag?.kind === 'tool';
    this.#clearBox(AT_REST);
    if (wasTool) this.#props.onToolPointer?.cancel();
  }

  #leave(): void {
    this.#hover = null;
    if (this.#props.hovered) this.#props.onHover?.(null);
  }

  #doubleClick(event: MouseEvent): void {
    if (this.#rules.tool) return;
    const { onDoubleClickAt, onElementDoubleClick, onPick } = this.#props;
    const pointer = this.#pointerOf(event);
    if (onDoubleClickAt) {
      onDoubleClickAt({ ...pointer, hit: this.#pick(pointer.plan) });
      return;
    }
    const hit = this.#hitTest(pointer.plan);
    if (hit && onElementDoubleClick?.(hit)) return;
    onPick?.(null, false, pointer);
    this.fit();
  }

  #turnWheel(event: WheelEvent): void {
    event.preventDefault();
    this.#view = viewAfterWheel(this.#view, event, this.#pointerOf(event).screen, this.#props);
    this.redraw();
  }

  /** Pans, zooms, and selects the element at the centre. */
  #pressKey(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (ctrlKey || metaKey || altKey) return;
    const { clientWidth, clientHeight } = this.#canvas;
    const middle = { x: clientWidth / 2, y: clientHeight / 2 };
    const view = viewAfterKey(this.#view, key, middle, !this.#rules.tool);
    if (view) {
      this.#view = view;
      this.redraw();
    } else if (key === 'Home') this.fit();
    else if (key === 'Enter' && !this.#rules.tool && this.#showsCross) {
      const plan = this.screenToPlan(middle.x, middle.y);
      const at = { screen: middle, plan, button: 0, buttons: 0, hit: null, time: event.timeStamp };
      this.#click({ ...at, shift: shiftKey, ctrl: false, alt: false }, shiftKey);
    } else if (key !== 'Enter' || this.#rules.tool) return;
    this.#setCross(!this.#rules.tool);
    event.preventDefault();
  }

  #setCross(shows: boolean): void {
    if (shows === this.#showsCross) return;
    this.#showsCross = shows;
    this.redraw();
  }

  #escape(event: KeyboardEvent): void {
    // In a background tab the canvas has no size.
    if (this.#canvas.clientWidth === 0) return;
    const { drag, corner } = this.#gesture;
    const isElsewhere = event.target instanceof Element && event.target.closest(TAKES_ESCAPE) !== null;
    if (drag?.kind === 'box' || (corner && !isElsewhere)) {
      event.stopImmediatePropagation();
      this.#clearBox(AT_REST);
      return;
    }
    if (!this.#rules.tool || isElsewhere) return;
    event.stopImmediatePropagation();
    this.#setGesture({ ...this.#gesture, drag: null });
    const { onToolPointer } = this.#props;
    if (onToolPointer?.escape) onToolPointer.escape();
    else onToolPointer?.cancel();
  }

  // Selection boxes

  #setGesture(state: GestureState): void {
    const wasPending = this.#gesture.corner !== null;
    const isPending = state.corner !== null;
    this.#gesture = state;
    if (isPending !== wasPending) this.#props.onBoxPending?.(isPending);
  }

  #clearBox(state: GestureState): void {
    this.#box = null;
    this.#boxChanged = false;
    this.#preview = NONE;
    this.#setGesture(state);
    this.redraw();
  }

  #elementsIn(open: OpenBox, final: boolean): readonly string[] {
    const { scene, areaTake } = this.#props;
    if (!scene) return [];
    const box = boxOnScreen(open, this.#view);
    const from = open.corner;
    const to = this.screenToPlan(box.x1, box.y1);
    if (areaTake) {
      const corners = [from, { x: to.x, y: from.y }, to, { x: from.x, y: to.y }];
      return areaTake(scene, corners, directionOf(box), final);
    }
    const bounds = {
      minX: Math.min(from.x, to.x),
      minY: Math.min(from.y, to.y),
      maxX: Math.max(from.x, to.x),
      maxY: Math.max(from.y, to.y),
    };
    return elementsInBox(scene, bounds, boxSelectMode(box));
  }
}

/** Elements that handle Escape before the plan does: text fields and open dialogs. */
const TAKES_ESCAPE =
  'input, textarea, select, [contenteditable]:not([contenteditable=false]), [role=dialog], [role=alertdialog]';
