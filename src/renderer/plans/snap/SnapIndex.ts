import type { PlanConnector, PlanDocument, PlanPoint } from '../../../shared/cad/plan';
import { type Curve, meetings, shareAlongArc } from '../../../shared/geometry/curves';
import { addElementSnaps, type PointKind } from './elementSnaps';
import type { SegmentKind, SnapCurve, SnapSegment } from './snapTypes';

/** The index stores each kind as its position in these arrays. */
export const POINT_KINDS = [
  'endpoint',
  'midpoint',
  'center',
  'connector',
  'vertex',
  'corner',
  'wallEnd',
] as const;
const SEGMENT_KINDS = ['wall', 'face', 'grid', 'mep', 'edge'] as const;

/**
 * Everything on one story that the pointer can snap to, in flat arrays with a grid of square cells for
 * lookups. Fields starting with `p` are points, fields starting with `s` are segments.
 */
export interface SnapIndex {
  readonly story: number;
  /** Cell size in metres. */
  readonly cell: number;

  readonly px: Float64Array;
  readonly py: Float64Array;
  readonly pk: Uint8Array;
  /** Position of the point's element in `elements`. */
  readonly pe: Uint32Array;

  readonly sax: Float64Array;
  readonly say: Float64Array;
  readonly sbx: Float64Array;
  readonly sby: Float64Array;
  readonly sk: Uint8Array;
  readonly se: Uint32Array;
  /** Position of the segment's curve in `curves`, plus 1; 0 for straight lines. */
  readonly sc: Uint32Array;

  /** GUIDs of the elements. */
  readonly elements: readonly string[];
  readonly curves: readonly SnapCurve[];
  /** Connectors, keyed by the position of their point. */
  readonly connectors: ReadonlyMap<number, PlanConnector>;

  /** First column of the grid, counted in cells from the origin. */
  readonly gx: number;
  readonly gy: number;
  readonly gw: number;
  readonly gh: number;
  /**
   * The points of cell c are stored in `pItems` from `pStart[c]` up to, but not including, `pStart[c + 1]`.
   */
  readonly pStart: Uint32Array;
  readonly pItems: Uint32Array;
  readonly sStart: Uint32Array;
  readonly sItems: Uint32Array;
  /** Intersections by cell, computed on first use. */
  readonly intersections: Map<number, readonly SnapIntersection[]>;
}

export interface SnapIntersection extends PlanPoint {
  readonly element: string;
}

/** Maximum size of the grid. A larger one would need too much memory. */
const MAX_CELLS = 4_000_000;
/** Maximum number of lines per cell that are checked for intersections. An arc counts as one line. */
const MAX_CHECKED_LINES = 64;
/** Sine of the smallest angle, 1.7°, at which two lines intersect. Lines that lie on each other don't. */
const MIN_CROSSING = 0.03;

/** Parallel arrays that grow together. A point is stored as a segment whose two ends are equal. */
class SnapItemStore {
  x: Float64Array;
  y: Float64Array;
  bx: Float64Array;
  by: Float64Array;
  kind: Uint8Array;
  element: Uint32Array;
  curve: Uint32Array;
  count = 0;

  constructor(size: number) {
    this.x = new Float64Array(size);
    this.y = new Float64Array(size);
    this.bx = new Float64Array(size);
    this.by = new Float64Array(size);
    this.kind = new Uint8Array(size);
    this.element = new Uint32Array(size);
    this.curve = new Uint32Array(size);
  }

  add(a: PlanPoint, b: PlanPoint, kind: number, element: number, curve = 0): void {
    const at = this.count++;
    if (at === this.x.length) this.#resize(2 * at + 16);
    this.x[at] = a.x;
    this.y[at] = a.y;
    this.bx[at] = b.x;
    this.by[at] = b.y;
    this.kind[at] = kind;
    this.element[at] = element;
    this.curve[at] = curve;
  }

  /** Releases unused memory. */
  trim(): void {
    this.#resize(this.count);
  }

  #resize(size: number): void {
    const copy = <List extends Float64Array | Uint8Array | Uint32Array>(list: List, larger: List): List => {
      larger.set(list.subarray(0, size));
      return larger;
    };
    this.x = copy(this.x, new Float64Array(size));
    this.y = copy(this.y, new Float64Array(size));
    this.bx = copy(this.bx, new Float64Array(size));
    this.by = copy(this.by, new Float64Array(size));
    this.kind = copy(this.kind, new Uint8Array(size));
    this.element = copy(this.element, new Uint32Array(size));
    this.curve = copy(this.curve, new Uint32Array(size));
  }
}

export function buildSnapIndex(plan: Pick<PlanDocument, 'elements'>, story: number): SnapIndex {
  const points = new SnapItemStore(plan.elements.length * 8 + 16);
  const segments = new SnapItemStore(plan.elements.length * 6 + 16);
  const connectors = new Map<number, PlanConnector>();
  const elements: string[] = [];
  const curves: SnapCurve[] = [];
  const sink = {
    point(kind: PointKind, point: PlanPoint, connector?: PlanConnector) {
      if (connector) connectors.set(points.count, connector);
      points.add(point, point, POINT_KINDS.indexOf(kind), elements.length - 1);
    },
    segment(kind: SegmentKind, a: PlanPoint, b: PlanPoint, curve?: SnapCurve) {
      if (Math.abs(b.x - a.x) + Math.abs(b.y - a.y) <= 1e-6) return;
      if (curve && curves.at(-1) !== curve) curves.push(curve);
      segments.add(a, b, SEGMENT_KINDS.indexOf(kind), elements.length - 1, curve ? curves.length : 0);
    },
  };
  for (const element of plan.elements) {
    if (element.story !== story) continue;
    elements.push(element.guid);
    addElementSnaps(element, sink);
  }

  points.trim();
  segments.trim();
  const grid = gridOver(points, segments);
  const pointCells = buildCellLists(grid, points, (at, visit) =>
    visit(Math.floor((points.x[at] ?? 0) / grid.cell), Math.floor((points.y[at] ?? 0) / grid.cell)),
  );
  const segmentCells = buildCellLists(grid, segments, (at, visit) =>
    gridCellsOfSegment(
      segments.x[at] ?? 0,
      segments.y[at] ?? 0,
      segments.bx[at] ?? 0,
      segments.by[at] ?? 0,
      grid.cell,
      visit,
    ),
  );
  return {
    story,
    ...grid,
    px: points.x,
    py: points.y,
    pk: points.kind,
    pe: points.element,
    sax: segments.x,
    say: segments.y,
    sbx: segments.bx,
    sby: segments.by,
    sk: segments.kind,
    se: segments.element,
    sc: segments.curve,
    elements,
    curves,
    connectors,
    pStart: pointCells.start,
    pItems: pointCells.items,
    sStart: segmentCells.start,
    sItems: segmentCells.items,
    intersections: new Map(),
  };
}

type Grid = Pick<SnapIndex, 'cell' | 'gx' | 'gy' | 'gw' | 'gh'>;

/** Returns a grid whose cells hold about two items each if these are evenly distributed. */
function gridOver(...stores: readonly SnapItemStore[]): Grid {
  let minX = Infinity;
  let minY = Infinity;
  let maxX = -Infinity;
  let maxY = -Infinity;
  let count = 0;
  for (const { x, y, bx, by } of stores) {
    count += x.length;
    for (const list of [x, bx]) {
      for (const value of list) {
        if (value < minX) minX = value;
        if (value > maxX) maxX = value;
      }
    }
    for (const list of [y, by]) {
      for (const value of list) {
        if (value < minY) minY = value;
        if (value > maxY) maxY = value;
      }
    }
  }
  if (count === 0) [minX, minY, maxX, maxY] = [0, 0, 1, 1];
  const width = maxX - minX;
  const height = maxY - minY;
  let cell = Math.max(1, Math.sqrt(Math.max(1, width * height) / (2 * Math.max(1, count))));
  while ((width / cell + 2) * (height / cell + 2) > MAX_CELLS) cell *= 1.5;
  const gx = Math.floor(minX / cell);
  const gy = Math.floor(minY / cell);
  return {
    cell,
    gx,
    gy,
    gw: Math.floor(maxX / cell) - gx + 1,
    gh: Math.floor(maxY / cell) - gy + 1,
  };
}

/** Sorts items into cells. The first pass counts them, so that all cells can share one array. */
function buildCellLists(
  grid: Grid,
  store: SnapItemStore,
  cellsOf: (item: number, visit: (cx: number, cy: number) => void) => void,
): { readonly start: Uint32Array; readonly items: Uint32Array } {
  const start = new Uint32Array(grid.gw * grid.gh + 1);
  const eachEntry = (visit: (cell: number, item: number) => void) => {
    for (let item = 0; item < store.count; item++) {
      cellsOf(item, (cx, cy) => {
        const cell = snapCellIndex(grid, cx, cy);
        if (cell >= 0) visit(cell, item);
      });
    }
  };
  eachEntry((cell) => {
    start[cell + 1] = (start[cell + 1] ?? 0) + 1;
  });
  for (let cell = 1; cell < start.length; cell++) start[cell] = (start[cell] ?? 0) + (start[cell - 1] ?? 0);
  const next = start.slice();
  const items = new Uint32Array(start.at(-1) ?? 0);
  eachEntry((cell, item) => {
    const at = next[cell] ?? 0;
    items[at] = item;
    next[cell] = at + 1;
  });
  return { start, items };
}

/** Visits all cells that a segment crosses, in order. */
function gridCellsOfSegment(
  ax: number,
  ay: number,
  bx: number,
  by: number,
  cell: number,
  visit: (cx: number, cy: number) => void,
): void {
  let cx = Math.floor(ax / cell);
  let cy = Math.floor(ay / cell);
  const endX = Math.floor(bx / cell);
  const endY = Math.floor(by / cell);
  const stepX = Math.sign(endX - cx);
  const stepY = Math.sign(endY - cy);
  /** Position along the segment where it leaves the current column, from 0 to 1. */
  const borderX = () => ((cx + (stepX > 0 ? 1 : 0)) * cell - ax) / (bx - ax);
  const borderY = () => ((cy + (stepY > 0 ? 1 : 0)) * cell - ay) / (by - ay);
  visit(cx, cy);
  // Only steps towards the last cell are allowed. A rounding error could otherwise miss that cell and loop
  // forever.
  while (cx !== endX || cy !== endY) {
    if (cy === endY || (cx !== endX && borderX() < borderY())) cx += stepX;
    else cy += stepY;
    visit(cx, cy);
  }
}

/** Returns the number of a cell, or -1 outside the grid. */
export function snapCellIndex({ gx, gy, gw, gh }: Grid, cx: number, cy: number): number {
  const column = cx - gx;
  const row = cy - gy;
  return column >= 0 && row >= 0 && column < gw && row < gh ? row * gw + column : -1;
}

export function snapPointsInCell({ pStart, pItems }: SnapIndex, cell: number): Uint32Array {
  return pItems.subarray(pStart[cell], pStart[cell + 1]);
}

/** Returns the numbers of the segments that cross a cell. */
export function snapSegmentsInCell(index: SnapIndex, cx: number, cy: number): Uint32Array {
  const cell = snapCellIndex(index, cx, cy);
  return cell < 0 ? new Uint32Array() : index.sItems.subarray(index.sStart[cell], index.sStart[cell + 1]);
}

export function snapSegmentAt(index: SnapIndex, at: number): SnapSegment {
  const curve = index.curves[(index.sc[at] ?? 0) - 1];
  return {
    ax: index.sax[at] ?? 0,
    ay: index.say[at] ?? 0,
    bx: index.sbx[at] ?? 0,
    by: index.sby[at] ?? 0,
    kind: SEGMENT_KINDS[index.sk[at] ?? 0] ?? 'edge',
    element: index.elements[index.se[at] ?? 0] ?? '',
    ...(curve && { curve }),
  };
}

/** Returns the segments with only one for each arc, because an arc is computed as a whole. */
export function withoutArcPieces(segments: readonly SnapSegment[]): readonly SnapSegment[] {
  const seen = new Set<SnapCurve>();
  return segments.filter(({ curve }) => {
    if (!curve?.arc) return true;
    const isFirst = !seen.has(curve);
    seen.add(curve);
    return isFirst;
  });
}

/**
 * Returns the intersections of different elements in a cell. Wall faces are ignored, because the axes of
 * walls count instead.
 */
export function cellIntersections(index: SnapIndex, cx: number, cy: number): readonly SnapIntersection[] {
  const cell = snapCellIndex(index, cx, cy);
  if (cell < 0) return [];
  const cached = index.intersections.get(cell);
  if (cached) return cached;

  const all = Array.from(snapSegmentsInCell(index, cx, cy), (at) => snapSegmentAt(index, at));
  // An ellipse has hundreds of segments, which must not displace other lines.
  const isPiece = ({ curve }: SnapSegment) => Number(curve !== undefined && curve.arc === null);
  const segments = withoutArcPieces(all.filter(({ kind }) => kind !== 'face'))
    .toSorted((one, other) => isPiece(one) - isPiece(other))
    .slice(0, MAX_CHECKED_LINES);
  const found: SnapIntersection[] = [];
  segments.forEach((one, at) => {
    for (const other of segments.slice(at + 1)) {
      if (one.element === other.element) continue;
      for (const point of snapCrossings(one, other)) {
        // An intersection outside this cell belongs to a neighbouring cell.
        if (Math.floor(point.x / index.cell) === cx && Math.floor(point.y / index.cell) === cy) {
          found.push({ ...point, element: one.element });
        }
      }
    }
  });
  index.intersections.set(cell, found);
  return found;
}

type Ends = Pick<SnapSegment, 'ax' | 'ay' | 'bx' | 'by'>;
type Line = Ends & Pick<SnapSegment, 'curve'>;

/**
 * Returns the points where two lines cross, with the true curve of an arc. `isLine` extends the first one beyond
 * its ends.
 */
export function snapCrossings(one: Line, other: Line, isLine = false): readonly PlanPoint[] {
  const isCrossing = (point: PlanPoint) => {
    const a = directionAt(one, point);
    const b = directionAt(other, point);
    return Math.abs(a.x * b.y - a.y * b.x) >= MIN_CROSSING;
  };
  if (one.curve?.arc || other.curve?.arc) {
    const isOn = ({ curve, ax, ay, bx, by }: Line, { x, y }: PlanPoint) => {
      if (curve?.arc) return shareAlongArc(curve.arc, { x, y }) <= 1 + 1e-9;
      const along = ((x - ax) * (bx - ax) + (y - ay) * (by - ay)) / ((bx - ax) ** 2 + (by - ay) ** 2);
      return along >= -1e-9 && along <= 1 + 1e-9;
    };
    return meetings(curveOf(one), curveOf(other)).filter(
      (point) => (isLine || isOn(one, point)) && isOn(other, point) && isCrossing(point),
    );
  }
  const point = segmentIntersection(one, other, { a: isLine, b: false });
  return point && isCrossing(point) ? [point] : [];
}

function curveOf({ ax, ay, bx, by, curve }: Line): Curve {
  if (curve?.arc) return { line: false, c: curve.arc.c, r: curve.arc.r };
  const length = Math.hypot(bx - ax, by - ay) || 1;
  return { line: true, p: { x: ax, y: ay }, d: { x: (bx - ax) / length, y: (by - ay) / length } };
}

/** Returns the direction of a line at one of its points, as a unit vector. */
function directionAt(line: Line, { x, y }: PlanPoint): PlanPoint {
  const curve = curveOf(line);
  return curve.line ? curve.d : { x: (curve.c.y - y) / curve.r, y: (x - curve.c.x) / curve.r };
}

/**
 * Returns the intersection of two segments, or null if there is none. `isLine` extends a segment beyond its
 * ends.
 */
export function segmentIntersection(a: Ends, b: Ends, isLine = { a: false, b: false }): PlanPoint | null {
  const ux = a.bx - a.ax;
  const uy = a.by - a.ay;
  const vx = b.bx - b.ax;
  const vy = b.by - b.ay;
  const cross = ux * vy - uy * vx;
  if (Math.abs(cross) < 1e-12) return null;
  const dx = b.ax - a.ax;
  const dy = b.ay - a.ay;
  const alongA = (dx * vy - dy * vx) / cross;
  const alongB = (dx * uy - dy * ux) / cross;
  const isOn = (along: number) => along >= -1e-9 && along <= 1 + 1e-9;
  if ((!isLine.a && !isOn(alongA)) || (!isLine.b && !isOn(alongB))) return null;
  return { x: a.ax + ux * alongA, y: a.ay + uy * alongA };
}

/** Lists the columns and rows of the cells in a rectangle. */
export function cellBlock(
  fromX: number,
  toX: number,
  fromY: number,
  toY: number,
): (readonly [number, number])[] {
  const cells: (readonly [number, number])[] = [];
  for (let cy = fromY; cy <= toY; cy++) for (let cx = fromX; cx <= toX; cx++) cells.push([cx, cy]);
  return cells;
}
