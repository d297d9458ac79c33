import { toast } from 'sonner';
import type { PlanPoint } from '../../../shared/cad/plan';
import type { Stop } from '../../../shared/lifecycle';
import { explainInvalidInput, lengthText } from '../../kit/text/typedNumber';
import type { DrawingSurface } from '../draw/screen';
import type { PlanPointer, ScreenPoint, ToolPointerHandlers } from '../planTypes';
import { drawSnapFeedback } from '../snap/drawSnapFeedback';
import { angleStepForZoom, resolveSnap } from '../snap/resolveSnap';
import {
  type ExtraSnap,
  SNAP_KINDS,
  SNAP_REACH,
  type SnapContext,
  type SnapOverride,
  type SnapResult,
} from '../snap/snapTypes';
import { canvasScale } from './canvasScale';
import { isDoubleClick, nearPoint, type PointerMoment } from './clicks';
import type {
  DrawingTool,
  ToolCanvasBinding,
  ToolContext,
  ToolHost,
  ToolPointer,
  ToolSpec,
  ToolUiState,
  TypedSides,
} from './toolTypes';
import { isValueKey, pointTowards, typedValue } from './typedLength';

/** Distance in CSS pixels that the pointer may move before the snap chosen with Tab is reset. */
const TAB_REACH = 4;
/** Distance in CSS pixels that the pointer must move while Shift is held before Shift locks the direction. */
const SHIFT_REACH = 4;

/** Why a tool ends: the user has finished it, it is cancelled or replaced, or the editor has ended it. */
type StopReason = 'exit' | 'cancel' | 'external';

/** State that is reset when a tool ends. */
interface Progress {
  typed: string | null;
  /** Typed length of the horizontal side of a rectangle in metres, with the corner where it begins. */
  side: { readonly from: PlanPoint; readonly length: number } | null;
  override: SnapOverride | null;
  cycle: number;
  tabbedAt: ScreenPoint | null;
  /** Position of the pointer when Shift was pressed, or null if Shift isn't held. */
  shiftedAt: ScreenPoint | null;
  pointer: PlanPointer | null;
  /** Last press that has created an element, unless it ended a line or a key was pressed since. */
  createdBy: PointerMoment | null;
  snap: SnapResult | null;
  placed: readonly string[];
  published: ToolUiState | null;
}

const initialProgress = (): Progress => ({
  typed: null,
  side: null,
  override: null,
  cycle: 0,
  tabbedAt: null,
  shiftedAt: null,
  pointer: null,
  createdBy: null,
  snap: null,
  placed: [],
  published: null,
});

/**
 * Runs the drawing tools of an editor, one at a time, and connects them with the plan canvas, the keyboard
 * and the store.
 */
export class DrawingToolSession<State> {
  readonly #host: ToolHost<State>;
  /** What all tools share. Each one reports its own elements. */
  readonly #context: Omit<ToolContext, 'placed'>;
  #tool: DrawingTool<State> | null = null;
  #canvas: ToolCanvasBinding | null = null;
  #progress = initialProgress();
  /** Selection after the last tool has ended. */
  #selectedAtEnd: readonly string[] | undefined;
  #unsubscribe: Stop | null = null;

  constructor(host: ToolHost<State>) {
    this.#host = host;
    this.#context = {
      canvas: () => this.#canvas,
      snaps: (force = false) => this.#snapIndex(force),
      story: () => host.story(),
      typed: () => this.#progress.typed,
      typedSides: () => this.#typedSides(),
      typedValue: () => this.#typedValue,
      publish: () => this.#publish(),
      redraw: () => this.#redraw(),
      creates: () => {
        this.#progress.createdBy = this.#progress.pointer;
      },
      exit: () => this.stop('exit'),
    };
    this.#follow();
  }

  start(spec: ToolSpec<State>): void {
    const host = this.#host;
    if (!host.canStart(spec)) return;
    this.#tool?.finish?.();
    this.stop('cancel');
    let placed: readonly string[] = [];
    const tool: DrawingTool<State> = host.makeTool(spec, {
      ...this.#context,
      placed: (guids) => {
        placed = [...new Set([...placed, ...guids])];
        // The program may respond after the user has ended the tool or gone on to another one.
        if (this.#tool === null) this.#selectLate(placed);
        if (this.#tool !== tool) return;
        this.#progress.placed = placed;
        host.setLastPlaced(placed);
      },
    });
    this.#tool = tool;
    this.#progress = initialProgress();
    this.#follow();
    host.setTool(spec.tool);
    const refusal = tool.start();
    if (refusal === undefined) {
      this.#show();
      return;
    }
    this.#tool = null;
    tool.dispose();
    host.setTool(null);
    toast.message(refusal);
  }

  /** Ends the tool because the user goes on to select elements. */
  finish(): void {
    this.#tool?.finish?.();
    this.stop('exit');
  }

  stop(reason: StopReason): void {
    const tool = this.#tool;
    if (!tool) return;
    const { placed } = this.#progress;
    // Reset first, because the calls below change the store, which would stop the tool a second time.
    this.#tool = null;
    this.#progress = initialProgress();
    tool.dispose();
    this.#host.setLastPlaced([]);
    if (reason !== 'external') this.#host.setTool(null);
    if (reason === 'exit' && placed.length > 0) this.#host.selectPlaced(placed);
    this.#selectedAtEnd = this.#host.selected?.();
    this.#redraw();
  }

  /** Selects elements of which some were placed after the tool has ended, unless the user has selected others. */
  #selectLate(placed: readonly string[]): void {
    const selected = this.#host.selected?.();
    if (!selected || String(selected) !== String(this.#selectedAtEnd)) return;
    this.#host.selectPlaced(placed);
    this.#selectedAtEnd = this.#host.selected?.();
  }

  active(): DrawingTool<State> | null {
    return this.#tool;
  }

  lastSnap(): SnapResult | null {
    return this.#progress.snap;
  }

  /** Discards what was typed. Otherwise undoes a step of the tool, or ends the tool if there is none. */
  escape(): void {
    if (this.#progress.typed !== null || this.#typedSide !== null) {
      if (this.#progress.typed === null) this.#progress.side = null;
      this.#progress.typed = null;
      this.#replay();
    } else if (this.#tool?.escape() === 'exit') this.stop('exit');
    else this.#show();
  }

  /** Handles a key. Returns whether it was used. */
  onKey(event: KeyboardEvent): boolean {
    const tool = this.#tool;
    // A held key is repeated during a double click.
    if (!event.repeat) this.#progress.createdBy = null;
    if (!tool || event.ctrlKey || event.metaKey || event.altKey) return false;
    if (event.key === 'Tab') {
      if (!tool.tab?.()) {
        this.#progress.cycle++;
        this.#progress.tabbedAt = this.#progress.pointer?.screen ?? null;
      }
      this.#replay();
      return true;
    }
    if (canType(tool) && this.#type(tool, event.key)) return true;
    if (!tool.key(event)) return false;
    this.#replay();
    return true;
  }

  snapOverride(kind: SnapOverride | 'none'): void {
    this.#progress.override = kind === 'none' ? null : kind;
    this.#replay();
  }

  /** Runs a command from the editor's ribbon. */
  command(id: string): void {
    if (id === 'place.modify') {
      this.finish();
      return;
    }
    this.#tool?.command?.(id);
    this.#show();
  }

  ok(): void {
    this.#tool?.ok?.();
    this.#show();
  }

  pressed(id: string): boolean | undefined {
    return this.#tool?.pressed?.(id);
  }

  readonly handlers: ToolPointerHandlers = {
    down: (pointer) => {
      const { createdBy } = this.#progress;
      // The second press of a double click would create the same element again.
      if (createdBy && isDoubleClick(createdBy, pointer)) this.#progress.createdBy = pointer;
      else this.#handle(pointer, 'down');
    },
    move: (pointer) => this.#handle(pointer, 'move'),
    up: (pointer) => {
      this.#handle(pointer, 'up');
      this.#progress.override = null;
    },
    cancel: () => this.stop('cancel'),
    escape: () => this.escape(),
  };

  overlay(surface: DrawingSurface): void {
    const tool = this.#tool;
    if (!tool) return;
    tool.overlay(surface, this.#canvas?.scene() ?? null);
    if (!tool.noSnaps) drawSnapFeedback(surface, this.#progress.snap);
  }

  bindCanvas(binding: ToolCanvasBinding): Stop {
    this.#canvas = binding;
    return () => {
      if (this.#canvas === binding) this.#canvas = null;
    };
  }

  dispose(): void {
    this.#unsubscribe?.();
    this.#unsubscribe = null;
    this.#tool?.dispose();
    this.#tool = null;
  }

  #follow(): void {
    this.#unsubscribe ??= this.#host.subscribe((state, previous) => {
      if (!this.#tool) return;
      const wasEnded = !this.#host.toolRunning(state) && this.#host.toolRunning(previous);
      if (wasEnded) this.stop('external');
      else {
        this.#tool.onStoreChange?.(state, previous);
        this.#publishChanges();
      }
    });
  }

  /**
   * Publishes the tool's state again, because a newly chosen method or another active view can change its
   * hint.
   */
  #publishChanges(): void {
    const { published } = this.#progress;
    // The first state is published once the tool has started.
    if (!published) return;
    this.#publish();
    if (this.#progress.published !== published) this.#redraw();
  }

  #snapIndex(force: boolean) {
    const story = this.#host.story();
    return story && this.#host.snaps(story, () => this.#redraw(), force);
  }

  #handle(pointer: PlanPointer, what: 'down' | 'move' | 'up'): void {
    const tool = this.#tool;
    if (!tool) return;
    // A click needs the current snap index, not one from before the last change.
    const snapped = this.#snapped(tool, pointer, what !== 'move');
    const value = this.#typedValue;
    const { typed } = this.#progress;
    if (what === 'down' && value === null && typed !== null && /\d/.test(typed) && canType(tool)) {
      // The click would otherwise draw any length, although the user has typed one.
      explainInvalidInput(tool.types ?? 'length', typed);
      return;
    }
    const isRectangle = tool.drawsRectangle?.() === true;
    // The next rectangle may begin at the same corner.
    if (!isRectangle) this.#progress.side = null;
    const aimed = isRectangle
      ? this.#atTypedSides(tool, snapped, value)
      : value === null
        ? snapped
        : this.#atTypedDistance(tool, snapped, value);
    if (what === 'down' && value !== null && !isRectangle) {
      // With a typed value, the click only sets the direction.
      tool.move(aimed);
      this.#commit(tool, value);
      return;
    }
    // A click discards a lone sign, such as a full stop that was pressed by mistake.
    if (what === 'down') this.#progress.typed = null;
    const isLineEnd = what === 'down' && this.#endsLine(tool, aimed.point);
    tool[what](aimed);
    // The next line often begins where the last one ends, so a second press there must count.
    if (isLineEnd) this.#progress.createdBy = null;
    this.#show();
  }

  /** Whether a press at this point may end a line. Otherwise it places a single element or closes a shape. */
  #endsLine(tool: DrawingTool<State>, point: PlanPoint): boolean {
    if (tool.anchor() === null || tool.drawsRectangle?.()) return false;
    const scale = canvasScale(this.#canvas);
    const isClosing = ({ firstWithin = 0, ...start }: ExtraSnap) =>
      nearPoint(start, point, scale, firstWithin);
    return !tool.extraSnaps?.().some(isClosing);
  }

  get #typedValue(): number | null {
    const { typed } = this.#progress;
    const tool = this.#tool;
    return typed !== null && tool && canType(tool) ? typedValue(tool.types ?? 'length', typed) : null;
  }

  /**
   * Moves the pointer to the typed distance from the anchor, so that the preview shows the result of Enter.
   */
  #atTypedDistance(tool: DrawingTool<State>, pointer: ToolPointer, value: number): ToolPointer {
    const from = tool.anchor();
    if (tool.types === 'angle' || !from) return pointer;
    const target = tool.typedTowards ? tool.typedTowards(pointer.point) : pointer.point;
    const point = target && pointTowards(from, target, value);
    if (!point) return pointer;
    this.#progress.snap = null;
    return { ...pointer, point, raw: point, snap: null };
  }

  /** Returns the horizontal side of the current rectangle if the user has typed it and is giving the other one. */
  get #typedSide(): number | null {
    const { side } = this.#progress;
    const tool = this.#tool;
    const from = tool?.drawsRectangle?.() ? tool.anchor() : null;
    return side && from && side.from.x === from.x && side.from.y === from.y ? side.length : null;
  }

  #typedSides(): TypedSides | null {
    const { typed } = this.#progress;
    if (this.#typedSide !== null) return { horizontal: null, vertical: typed };
    return typed !== null && this.#tool?.drawsRectangle?.() ? { horizontal: typed, vertical: null } : null;
  }

  /** Moves the pointer to the corner of a rectangle with the typed sides, on its own side of the first corner. */
  #atTypedSides(tool: DrawingTool<State>, pointer: ToolPointer, value: number | null): ToolPointer {
    const from = tool.anchor();
    const across = this.#typedSide ?? value;
    if (!from || across === null) return pointer;
    const up = this.#typedSide === null ? null : value;
    const { x, y } = pointer.point;
    const point = {
      x: from.x + (x < from.x ? -across : across),
      y: up === null ? y : from.y + (y < from.y ? -up : up),
    };
    this.#progress.snap = null;
    return { ...pointer, point, raw: point, snap: null };
  }

  /**
   * Whether Shift locks the direction. It counts at once for a click, but otherwise only after a real movement,
   * because French keyboards need Shift for digits.
   */
  #isLocking({ shift, screen }: PlanPointer): boolean {
    const progress = this.#progress;
    if (!shift) progress.shiftedAt = null;
    else progress.shiftedAt ??= progress.pointer?.screen ?? screen;
    const { shiftedAt } = progress;
    return shiftedAt !== null && Math.hypot(screen.x - shiftedAt.x, screen.y - shiftedAt.y) > SHIFT_REACH;
  }

  #snapped(tool: DrawingTool<State>, given: PlanPointer, force: boolean, isClick = force): ToolPointer {
    const progress = this.#progress;
    const { plan: raw, screen } = given;
    const isLocking = this.#isLocking(given);
    const pointer = { ...given, shift: isClick ? given.shift : isLocking };
    progress.pointer = given;
    if (tool.noSnaps) {
      progress.snap = null;
      return { ...pointer, point: raw, raw, snap: null };
    }
    const { tabbedAt } = progress;
    if (tabbedAt && Math.hypot(screen.x - tabbedAt.x, screen.y - tabbedAt.y) > TAB_REACH) {
      progress.cycle = 0;
      progress.tabbedAt = null;
    }
    const snap = resolveSnap(this.#snapIndex(force), raw, this.#snapContext(tool, pointer.shift));
    progress.snap = snap;
    return { ...pointer, point: snap.point, raw, snap };
  }

  #snapContext(tool: DrawingTool<State>, ortho: boolean): SnapContext {
    const { off, kinds, angleStep, grid } = this.#host.snapPrefs();
    const { override, cycle } = this.#progress;
    const scale = canvasScale(this.#canvas);
    const guideLines = off ? undefined : this.#host.guideLines?.();
    const extra = tool.extraSnaps?.();
    return {
      tolerancePx: SNAP_REACH,
      scale,
      anchor: tool.anchor(),
      ortho,
      onlyDirection: this.#typedValue !== null && tool.types !== 'angle' && !tool.drawsRectangle?.(),
      joinsWalls: tool.joinsWalls ?? false,
      angleStepDeg: angleStep > 0 ? angleStep : angleStepForZoom(scale),
      enabled: new Set(off ? [] : SNAP_KINDS.filter((kind) => kinds[kind] !== false)),
      override,
      cycle,
      ...(extra && { extra }),
      ...(tool.snapFilter && { filter: (candidate) => tool.snapFilter?.(candidate) ?? true }),
      ...(guideLines && { guideLines }),
      ...(!off && grid && { grid }),
    };
  }

  /** Repeats the last pointer move, after something other than the pointer has changed. */
  #replay(): void {
    const { pointer } = this.#progress;
    if (pointer) this.#handle(pointer, 'move');
    else this.#show();
  }

  #type(tool: DrawingTool<State>, key: string): boolean {
    const { typed } = this.#progress;
    const kind = tool.types ?? 'length';
    if (isValueKey(kind, key, typed !== null)) this.#progress.typed = (typed ?? '') + key;
    else if (typed !== null && key === 'Backspace') this.#progress.typed = typed.slice(0, -1) || null;
    else if (key === 'Backspace' && this.#typedSide !== null) this.#progress.side = null;
    else if (typed !== null && key === 'Enter') {
      const value = this.#typedValue;
      if (value === null) explainInvalidInput(kind, typed);
      else this.#commit(tool, value);
      return true;
    } else return false;
    this.#replay();
    return true;
  }

  #commit(tool: DrawingTool<State>, value: number): void {
    const { minimum, types } = tool;
    const tooShort = types !== 'angle' && minimum && Math.abs(value) < minimum.length ? minimum : null;
    if (tooShort) explainMinimum(tooShort, this.#progress.typed ?? '');
    // Reset only after this call, because the tool may still read the typed text.
    const isDone =
      tooShort !== null ||
      (tool.drawsRectangle?.() ? this.#commitSide(tool, value) : tool.commitTyped?.(value));
    this.#progress.typed = null;
    if (!isDone) toast.message('Move the cursor to give the direction first');
    this.#replay();
  }

  /** Keeps the horizontal side of a rectangle, or completes the rectangle with its other side. */
  #commitSide(tool: DrawingTool<State>, value: number): boolean {
    const from = tool.anchor();
    const { pointer } = this.#progress;
    if (!from || !pointer) return false;
    if (this.#typedSide === null) this.#progress.side = { from, length: value };
    else tool.down(this.#atTypedSides(tool, this.#snapped(tool, pointer, true, false), value));
    return true;
  }

  #show(): void {
    this.#publish();
    this.#redraw();
  }

  #redraw(): void {
    this.#canvas?.redraw();
  }

  #publish(): void {
    const tool = this.#tool;
    if (!tool) return;
    const { tool: id, ribbonId, label } = tool.spec;
    const { phase = '', hint, warning = null, chain = 0 } = tool.ui();
    const { snap, typed, published } = this.#progress;
    const next: ToolUiState = {
      id,
      ribbonId,
      label,
      phase,
      hint,
      snapLabel: snap?.label ?? null,
      typed,
      warning,
      chain,
    };
    const isSame = (Object.keys(next) as (keyof ToolUiState)[]).every(
      (key) => published?.[key] === next[key],
    );
    if (isSame) return;
    this.#progress.published = next;
    this.#host.publishUi(next);
  }
}

const canType = <State>(tool: DrawingTool<State>) => tool.commitTyped !== undefined && tool.anchor() !== null;

/** Shows a message about a typed length that is too short. Users often type "9" and mean 9 m. */
function explainMinimum({ noun, length }: NonNullable<DrawingTool<unknown>['minimum']>, typed: string): void {
  const unit = /^\d+$/.test(typed) ? ` Numbers are in mm: type ${typed}m for metres.` : '';
  toast.message(`A ${noun} must be at least ${lengthText(length)} long.${unit}`, { id: 'typed' });
}
