import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { polylineWithArcs } from '../../../../../shared/geometry/arcs';
import { pointDistance, signedArea } from '../../../../../shared/geometry/rings';
import { shortcutKey } from '../../../../../shared/shortcutKey';
import { countedNoun } from '../../../../kit/text/text';
import { type SpaceOutline, spaceOutline } from '../../../../plans/rooms/spaceOutline';
import { startSnap } from '../../../../plans/snap/snapTypes';
import { closesAt, doubleClickDetector, type PointerMoment } from '../../../../plans/tools/clicks';
import { drawDimensionLine } from '../../../../plans/tools/dimensionLines';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec, CreateResult } from '../../editorTypes';
import { unitVector } from '../../geometry/points';
import type { CreatedItem } from '../creating/createdItem';
import { type PayloadContext, placeElements } from '../creating/placeElements';
import {
  baseDepthRectangle,
  continued,
  cornerRectangle,
  drawTypedSides,
  OPPOSITE_CORNER,
  typedTarget,
} from '../segments/segments';
import { scaleOf } from '../toolSession';

type Fields = Readonly<Record<string, unknown>>;

export interface DrawnOutline {
  /** A closed outline doesn't repeat its first point. */
  readonly points: PlanRing;
  /** Arc angle of each edge, with 0 for straight edges. */
  readonly arcs: readonly number[];
  readonly isClosed: boolean;
  /** Line that was drawn before the outline, such as the pivot line of a roof. */
  readonly line?: readonly [PlanPoint, PlanPoint];
  /** Point that was clicked after the outline, such as the position of a marker. */
  readonly mark?: PlanPoint;
}

export interface OutlineKind<Name extends string = string, Item = object> {
  readonly noun: string;
  /** Label of the undo step. Default: "Draw a" with the noun. */
  readonly label?: string;
  /** Whether edges can be arcs. */
  readonly curves?: boolean;
  /** Whether the outline is drawn dashed and without a fill. */
  readonly isDashed?: boolean;
  /** Makes a path instead of an area. A "closable" path ends when its first point is clicked. */
  readonly path?: 'open' | 'closable';
  /** Whether the magic wand can take the outline of a room. */
  readonly wand?: boolean;
  /** Method that begins with drawing a line, with the hints for its two points. */
  readonly firstLine?: { readonly method: string; readonly hints: readonly [string, string] };
  /** Method by which Archicad finds the outline around a clicked point. */
  readonly about?: string;
  /** Prompt for a point that is clicked after the outline is complete. */
  readonly markPrompt?: string;
  /** Returns a prompt in Archicad's own words that replaces the hint. */
  prompt?(method: string, points: number): string | undefined;
  payload(context: PayloadContext<Name>, outline: DrawnOutline): CreatedItem<Item>;
  /** Returns shapes that are drawn with the outline. */
  extras?(outline: DrawnOutline): readonly PreviewShape[];
  /** Returns why the element can't be created from this outline, or null. */
  refuse?(outline: DrawnOutline): string | null;
  /** Called after the creation. `item` is the data that `payload` returned. */
  made?(status: CreateResult['status'], item: Fields): void;
}

const NO_AREA = 1e-4;
/** Minimum length of an edge in metres. A shorter one means that the user has clicked the last point again. */
const MIN_LENGTH = 0.001;
const WAND_STEP_PX = 6;
const RECTANGLES = ['rectangle', 'rotatedRect'];

/**
 * Creates the tool for areas and paths, which are drawn by their corners, as rectangles, or as the outline of
 * a room.
 */
export function outlineTool<Name extends string, Item extends object>(
  kindFor: (context: ArchicadToolContext<Name>) => OutlineKind<Name, Item>,
): ArchicadToolSpec<Name>['create'] {
  return (context, spec) => drawsOutlines(context, spec, kindFor(context));
}

function drawsOutlines<Name extends string, Item extends object>(
  context: ArchicadToolContext<Name>,
  spec: ArchicadToolSpec,
  kind: OutlineKind<Name, Item>,
): ArchicadTool {
  let points: readonly PlanPoint[] = [];
  let arcs: readonly number[] = [];
  /** Clicked end points of the line that comes before the outline. */
  let line: readonly PlanPoint[] = [];
  let waiting: DrawnOutline | null = null;
  let cursor: PlanPoint | null = null;
  let startedMethod = '';
  let isCurving = false;
  let warning: string | null = null;
  let space: { readonly outline: SpaceOutline | null; readonly at: PlanPoint } | null = null;
  const isDoubleClick = doubleClickDetector();

  const hasBegun = () => points.length > 0 || line.length > 0 || waiting !== null;
  const method = () => (hasBegun() ? startedMethod : context.settings().method);
  const needsLine = () => kind.firstLine?.method === method() && line.length < 2;
  const usesWand = () =>
    points.length === 0 && !waiting && kind.wand === true && (method() === 'wand' || context.wand());
  const hasSides = () => points.length >= 2 && !RECTANGLES.includes(startedMethod);
  const canClose = () => kind.path !== 'open' && points.length >= 3;
  const anchor = () => points.at(-1) ?? (line.length === 1 ? line[0] : null) ?? null;
  const isAbout = () => kind.about !== undefined && method() === kind.about;

  function reset(): void {
    [points, arcs, line, waiting, isCurving] = [[], [], [], null, false];
  }

  function finish(outline: DrawnOutline): void {
    const { points: ring, isClosed } = outline;
    reset();
    const isFlat = !kind.path && !isAbout() && Math.abs(signedArea(ring)) < NO_AREA;
    warning = isFlat ? 'The outline has no area' : null;
    if (isFlat) return;
    if (kind.markPrompt && !outline.mark) {
      [waiting, startedMethod] = [outline, context.settings().method];
      return;
    }
    warning = kind.refuse?.(outline) ?? null;
    if (warning !== null) {
      const { mark: _, ...unmarked } = outline;
      [waiting, startedMethod] = [unmarked, context.settings().method];
      return;
    }
    let item: Fields = {};
    const placing = placeElements(context, {
      kind: spec.draws?.kind,
      label: kind.label ?? `Draw ${countedNoun(1, kind.noun)}`,
      items(payload) {
        const fields = kind.payload(payload, outline);
        item = fields;
        return [fields];
      },
      ghost: [...shapesOf(ring, outline.arcs, isClosed), ...(kind.extras?.(outline) ?? [])],
    });
    void placing.then(({ status }) => kind.made?.(status, item));
  }

  function shapesOf(ring: PlanRing, angles: readonly number[], isClosed: boolean): readonly PreviewShape[] {
    if (ring.length < 2) return [];
    const drawn = polylineWithArcs(ring, angles, isClosed);
    if (kind.isDashed) return [{ kind: 'path', points: drawn, dash: true }];
    return [kind.path ? { kind: 'path', points: drawn } : { kind: 'poly', rings: [drawn] }];
  }

  const completed = (ring: PlanRing): DrawnOutline => ({ points: ring, arcs: [], isClosed: true });

  function finishCorners(isClosed: boolean): void {
    const closes = isClosed || !kind.path;
    if (points.length < (closes ? 3 : 2)) return;
    const [a, b] = line;
    finish({ points, arcs, isClosed: closes, ...(a && b && { line: [a, b] }) });
  }

  /** Returns the arc angle of an edge from the last corner to a point. */
  function arcTo(point: PlanPoint): number {
    const [a, b] = points.slice(-2);
    if (!isCurving || !a || !b) return 0;
    return continued({ a, b, arcAngle: arcs.at(-1) ?? 0 }, point)?.arcAngle ?? 0;
  }

  function addCorner(point: PlanPoint, isTyped: boolean): void {
    if (canClose() && closesAt(points[0], point, scaleOf(context), isTyped)) finishCorners(true);
    else {
      if (points.length > 0) arcs = [...arcs, arcTo(point)];
      points = [...points, point];
    }
  }

  function add(point: PlanPoint, press?: PointerMoment): void {
    warning = null;
    const isDouble = press !== undefined && isDoubleClick(press);
    startedMethod = method();
    const last = anchor();
    if (waiting) {
      if (!isDouble) finish({ ...waiting, mark: point });
    } else if (isDouble && hasSides()) finishCorners(false);
    else if (last && pointDistance(last, point) < MIN_LENGTH) return;
    else if (needsLine()) line = [...line, point];
    else if (isAbout() || usesWand()) addRoom(point);
    else if (RECTANGLES.includes(startedMethod)) {
      const ring = rectangleTo(point);
      if (ring) finish(completed(ring));
      else points = [...points, point];
    } else addCorner(point, press === undefined);
  }

  function addRoom(point: PlanPoint): void {
    const found = spaceOutline(context.storyElements(), point);
    if (!found) {
      warning = isAbout()
        ? 'No enclosed space here: Archicad finds a zone only inside walls'
        : 'No enclosed space here for the magic wand';
      return;
    }
    context.store.getState().armWand(false);
    const { ring, arcs: angles } = found;
    const outline = kind.curves
      ? { points: ring, arcs: angles, isClosed: true }
      : completed(polylineWithArcs(ring, angles, true).slice(0, -1));
    finish({ ...outline, ...(isAbout() && { mark: point }) });
  }

  /** Returns null while more corners are needed. */
  function rectangleTo(point: PlanPoint): PlanRing | null {
    const [first, second] = points;
    if (!first) return null;
    if (startedMethod === 'rectangle') return cornerRectangle(first, point);
    return second ? baseDepthRectangle(first, second, point) : null;
  }

  function pending(): readonly PreviewShape[] {
    if (waiting) {
      const mark = cursor ?? waiting.points[0];
      const { points: ring, arcs: angles, isClosed } = waiting;
      return [
        ...shapesOf(ring, angles, isClosed),
        ...(mark ? (kind.extras?.({ ...waiting, mark }) ?? []) : []),
      ];
    }
    if (isAbout() || usesWand()) return space?.outline ? spaceShapes(space.outline) : [];
    const shapes: PreviewShape[] = [];
    const [from, to = cursor] = line;
    if (from && to) shapes.push({ kind: 'path', points: [from, to], dash: line.length < 2 });
    const [first] = points;
    if (!first || !cursor) return shapes;
    const rectangle = RECTANGLES.includes(startedMethod) ? rectangleTo(cursor) : null;
    if (rectangle) return [...shapes, ...shapesOf(rectangle, [], true)];
    const drawn = polylineWithArcs([...points, cursor], [...arcs, arcTo(cursor)], false);
    shapes.push({ kind: 'path', points: drawn });
    if (!kind.path && points.length >= 2) shapes.push({ kind: 'path', points: [cursor, first], dash: true });
    return shapes;
  }

  function hint(): string {
    const { noun, path, curves, firstLine } = kind;
    const has = points.length > 0;
    if (firstLine && needsLine()) return firstLine.hints[line.length === 0 ? 0 : 1];
    if (isAbout()) return `Click inside walls to place the ${noun} there`;
    if (usesWand() && method() === 'wand') {
      return 'Click inside walls: the magic wand takes the space’s outline';
    }
    if (method() === 'rectangle') return has ? OPPOSITE_CORNER : 'Click the first corner';
    if (method() === 'rotatedRect') {
      const steps = ['Click the start of the base', 'Click the end of the base', 'Click to give the depth'];
      return steps[points.length] ?? '';
    }
    if (!has) {
      if (path) return `Click the start of the ${noun}`;
      return `Click the ${noun}’s first corner${kind.wand ? ' · Space-click: magic wand' : ''}`;
    }
    const curve = curves ? ` · A: ${isCurving ? 'straight' : 'tangential arc'}` : '';
    if (!path) return `Click the next corner · click the first point to close · Enter closes it${curve}`;
    const close = path === 'closable' ? ' · click the first point to close it' : '';
    return `Click the next point · Enter or a double-click ends the ${noun}${close}${curve}`;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    down(pointer) {
      add(pointer.point, pointer);
      cursor = pointer.point;
    },
    move({ point, raw }) {
      cursor = point;
      if (!isAbout() && !usesWand()) return;
      // The search reads all elements of the story, so it only runs after the pointer has moved a few pixels.
      if (space && pointDistance(space.at, raw) * scaleOf(context) <= WAND_STEP_PX) return;
      space = { outline: spaceOutline(context.storyElements(), raw), at: raw };
    },
    escape() {
      if (!hasBegun()) return 'exit';
      reset();
      warning = null;
      return 'consumed';
    },
    key(event) {
      const { key } = event;
      if (key === 'Enter' && hasSides()) finishCorners(false);
      else if (key === 'Backspace' && points.length > 0) {
        points = points.slice(0, -1);
        arcs = arcs.slice(0, Math.max(0, points.length - 1));
      } else if (
        shortcutKey(event).toLowerCase() === 'a' &&
        kind.curves &&
        !waiting &&
        !RECTANGLES.includes(method())
      ) {
        isCurving = !isCurving;
      } else return false;
      return true;
    },
    anchor,
    drawsRectangle: () => method() === 'rectangle' && points.length === 1,
    typedTowards: (pointer) => typedTarget(startedMethod, points, pointer),
    commitTyped(metres) {
      const from = points.at(-1) ?? line[0];
      const unit = from && cursor && unitVector({ x: cursor.x - from.x, y: cursor.y - from.y });
      if (!from || !unit) return false;
      add({ x: from.x + unit.x * metres, y: from.y + unit.y * metres });
      return true;
    },
    extraSnaps: () => points.slice(0, 1).map((point) => startSnap(point, canClose())),
    overlay(surface) {
      drawPreviewShapes(surface, pending(), warning ? 'refused' : 'place');
      if (method() === 'rectangle') {
        drawTypedSides(surface, context, points[0], cursor);
        return;
      }
      const last = points.at(-1);
      const typed = context.typed();
      if (last && cursor && typed !== null) drawDimensionLine(surface, last, cursor, '', typed);
    },
    ui() {
      const prompt = waiting ? kind.markPrompt : kind.prompt?.(method(), points.length);
      return {
        phase: waiting ? 'marker' : hasBegun() ? 'next' : 'start',
        hint: prompt ?? `${hint()} · Esc cancels`,
        warning,
      };
    },
    onStoreChange(state, previous) {
      if (state.plan !== previous.plan) space = null;
      if (state.activeViewId !== previous.activeViewId) reset();
    },
    finish() {
      if (kind.path && hasSides()) finishCorners(false);
    },
    dispose: reset,
  };
}

/**
 * Returns the shapes of a room's outline. Edges that don't follow a wall are approximate and therefore
 * dashed.
 */
function spaceShapes({ ring, arcs, exact }: SpaceOutline): readonly PreviewShape[] {
  const traced = ring.flatMap((point, at): PreviewShape[] => {
    const next = ring[(at + 1) % ring.length];
    return exact[at] || !next ? [] : [{ kind: 'path', points: [point, next], dash: true }];
  });
  return [{ kind: 'poly', rings: [polylineWithArcs(ring, arcs, true)] }, ...traced];
}
