import { toast } from 'sonner';
import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance, pointInRing } from '../../../../../shared/geometry/rings';
import { numberOr } from '../../../../../shared/read';
import type { DrawingSurface } from '../../../../plans/draw/screen';
import { isStraight, nearestSnapSegment } from '../../../../plans/snap/nearestSnapSegment';
import { drawSideLengths } from '../../../../plans/tools/dimensionLines';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { RevitSketch, RevitToolContext, SketchLine } from '../../editorTypes';
import { LineDraft } from '../LineDraft';
import { RECTANGLE_HINTS } from '../lineChain';
import { toolScale, visibleViewElements, wallAt } from '../placement/plan';
import { drawLength, drawNewLines } from './drawSketch';
import type { RevitSketchKind, SketchTool } from './kinds';
import { chainFaces, connectedWalls, edgeLine, type WallChain } from './picks';
import { DEFAULT_SLOPE } from './sketchData';
import {
  MIN_SKETCH_LINE,
  nearestSketchLine,
  newSketchLine,
  type SketchLineFields,
  sketchPolygon,
  sketchRectangle,
} from './sketchLines';

const PICK_PX = 10;
/** Maximum distance in metres from the start of a chain at which it is closed. */
const SAME_END = 1e-4;

/** Hints for each mode, before and after the first click. */
const HINTS: Readonly<Record<RevitSketch['mode'], readonly [idle: string, begun: string]>> = {
  line: [
    'Click to enter the line start point.',
    'Click to enter the line end point; type a length; Esc ends the chain.',
  ],
  rect: RECTANGLE_HINTS,
  polygon: [
    'Click to enter the polygon centre.',
    'Click to enter a corner (the polygon is inscribed in this circle).',
  ],
  pickWalls: ['Pick a wall to make its face a sketch line; Tab picks the connected walls.', ''],
  pickLines: ['Pick an edge in the plan to make it a sketch line.', ''],
  select: ['Click a sketch line to select it.', 'Line selected. Delete removes it.'],
};

/** Adds lines to the sketch of a tab according to its mode. */
export class SketchPen {
  readonly #draft = new LineDraft();
  #chainStart: PlanPoint | null = null;
  /** Lines that a click would add. */
  #offered: readonly SketchLine[] = [];
  /** The wall under the pointer, and the connected walls that Tab has added. */
  #wall: PlanElement | null = null;
  #walls: WallChain | null = null;
  /** Id of the sketch line under the pointer. */
  hovered: string | null = null;

  constructor(
    private readonly context: RevitToolContext<SketchTool>,
    private readonly kind: RevitSketchKind,
  ) {}

  get anchor(): PlanPoint | null {
    return this.#draft.anchor;
  }

  get chainStart(): PlanPoint | null {
    return this.#chainStart;
  }

  get #sketch(): RevitSketch | null {
    return this.context.store.getState().sketch;
  }

  get #values() {
    return this.context.placement()?.values ?? {};
  }

  /** Cancels the line that is being drawn. */
  drop(): void {
    this.#draft.anchor = null;
    this.#chainStart = null;
    this.#walls = null;
    this.#offered = [];
  }

  /** Continues from an earlier point of the chain after its last line was undone. */
  goBackTo(point: PlanPoint): void {
    if (this.#draft.anchor) this.#draft.anchor = point;
    this.#offered = [];
  }

  /** Whether the first point is set but no line of the chain has been drawn. */
  get hasOnlyBegun(): boolean {
    return this.anchor !== null && this.anchor === this.#chainStart;
  }

  move({ point, raw }: Pick<ToolPointer, 'point' | 'raw'>): void {
    this.#draft.cursor = point;
    this.hovered = null;
    this.#wall = null;
    this.#offered = this.#offer(point, raw);
  }

  /** Returns the lines that the click adds. */
  press(pointer: ToolPointer): readonly SketchLine[] {
    this.move(pointer);
    const { mode } = this.#sketch ?? {};
    if (mode === 'select') {
      this.context.store.getState().updateSketch({ selected: this.hovered });
      return [];
    }
    if (mode === 'pickWalls' || mode === 'pickLines') {
      if (this.#wall && this.#offered.length === 0) toast.message('That wall is already in the sketch');
      if (mode === 'pickWalls' && !this.#wall && this.#isOnCurvedWall(pointer.raw)) {
        toast.message('Curved walls can’t be picked. Draw lines along this wall instead.');
      }
      if (mode === 'pickLines' && this.#offered.length === 0 && this.#isOnCurve(pointer.raw)) {
        toast.message('Curved lines can’t be picked. Draw lines along this one instead.');
      }
      this.#walls = null;
      return this.#take();
    }
    if (this.#draft.anchor) return this.#place(pointer.point);
    this.#draft.anchor = pointer.point;
    this.#chainStart = pointer.point;
    return [];
  }

  readonly typedTowards = (pointer: PlanPoint) => this.#draft.typedTowards(pointer);

  /** Returns the lines for a typed length, or null if there is no direction. */
  typed(metres: number): readonly SketchLine[] | null {
    const end = this.#draft.endAfter(metres);
    if (!end) return null;
    this.#offered = this.#offer(end, end);
    return this.#place(end);
  }

  /**
   * Switches between the wall under the pointer and all walls connected to it. Returns false if there is no
   * wall.
   */
  tab(): boolean {
    const wall = this.#wall;
    if (!wall) return false;
    this.#walls = this.#walls ? null : connectedWalls(visibleViewElements(this.context), wall);
    return true;
  }

  hint(mode: RevitSketch['mode'], selected: string | null): string {
    const [idle, begun] = HINTS[mode];
    if (mode === 'pickWalls' && this.#walls) {
      return `Click to pick ${this.#walls.walls.length} connected walls (Tab: one wall).`;
    }
    if (mode === 'select' && selected && this.kind.slopes) {
      return 'Line selected: Defines Slope and the slope are in the Options bar. Delete removes it.';
    }
    return (mode === 'select' ? selected : this.anchor) ? begun : idle;
  }

  draw(surface: DrawingSurface): void {
    const lines = this.#offered.map(({ a, b }) => [a, b] as const);
    drawNewLines(surface, lines);
    const { line } = this.#draft;
    if (!line || lines.length === 0) return;
    switch (this.#sketch?.mode) {
      case 'line':
        this.#draft.drawMeasures(surface, this.context.typed());
        return;
      case 'rect':
        drawSideLengths(surface, lines.slice(0, 2), this.context.typedSides());
        return;
      case 'polygon':
        drawNewLines(surface, [line], true);
        drawLength(surface, ...line);
    }
  }

  #place(to: PlanPoint): readonly SketchLine[] {
    const lines = this.#take();
    if (lines.length === 0) return [];
    const isClosed = this.#chainStart !== null && pointDistance(this.#chainStart, to) <= SAME_END;
    const goesOn = this.#sketch?.mode === 'line' && this.#values.chain !== false && !isClosed;
    this.#draft.anchor = goesOn ? to : null;
    if (!goesOn) this.#chainStart = null;
    return lines;
  }

  #take(): readonly SketchLine[] {
    const lines = this.#offered;
    this.#offered = [];
    return lines;
  }

  #offer(point: PlanPoint, raw: PlanPoint): readonly SketchLine[] {
    const { context } = this;
    const sketch = this.#sketch;
    const { anchor } = this.#draft;
    const tolerance = PICK_PX / toolScale(context);
    const fields = this.#fields();
    switch (sketch?.mode) {
      case 'pickWalls':
        return this.#wallFaces(raw, tolerance, sketch.segments);
      case 'pickLines': {
        const index = context.snaps();
        const edge = index && nearestSnapSegment(index, raw, tolerance, isStraight);
        return edge ? [newSketchLine(...edgeLine(edge, raw, this.#aside()), fields)] : [];
      }
      case 'select':
        this.hovered = nearestSketchLine(sketch.segments, raw, tolerance)?.id ?? null;
        return [];
    }
    if (!anchor || pointDistance(anchor, point) < MIN_SKETCH_LINE) return [];
    switch (sketch?.mode) {
      case 'rect': {
        const isThin = Math.min(Math.abs(point.x - anchor.x), Math.abs(point.y - anchor.y));
        return isThin < MIN_SKETCH_LINE ? [] : sketchRectangle(anchor, point, fields);
      }
      case 'polygon': {
        const sides = Math.max(3, Math.round(numberOr(this.#values.sides, 6)));
        return sketchPolygon(anchor, point, sides, fields);
      }
      default:
        return [newSketchLine(anchor, point, fields)];
    }
  }

  #wallFaces(raw: PlanPoint, tolerance: number, drawn: readonly SketchLine[]): readonly SketchLine[] {
    const wall = wallAt(this.context, raw, tolerance)?.el ?? null;
    this.#wall = wall;
    if (!wall) return [];
    if (!this.#walls?.walls.some(({ guid }) => guid === wall.guid)) this.#walls = null;
    return chainFaces(this.#walls ?? { walls: [wall], ring: null }, raw, this.#aside())
      .filter((face) => !drawn.some((line) => line.wall === face.wall))
      .map(({ line, wall: id }) => newSketchLine(...line, { ...this.#fields(), wall: id }));
  }

  #isOnCurve(point: PlanPoint): boolean {
    const index = this.context.snaps();
    return index !== null && nearestSnapSegment(index, point, PICK_PX / toolScale(this.context)) !== null;
  }

  #isOnCurvedWall(point: PlanPoint): boolean {
    return visibleViewElements(this.context).some(
      ({ wall, cut }) => wall?.arc && cut?.some((ring) => pointInRing(point, ring)),
    );
  }

  /** Returns the distance in metres between new lines and the walls or edges that they follow. */
  #aside(): number {
    return numberOr(this.kind.slopes ? this.#values.overhang : this.#values.offset, 0);
  }

  #fields(): SketchLineFields {
    if (!this.kind.slopes) return {};
    const { definesSlope, slopeDeg } = this.#values;
    return { slope: definesSlope !== false, angle: numberOr(slopeDeg, DEFAULT_SLOPE) };
  }
}
