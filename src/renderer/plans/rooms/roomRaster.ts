import type { PlanElement, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { type Bounds2, EMPTY_BOUNDS, extendBounds } from '../../../shared/geometry/bounds';
import { eachEdge, pointDistance } from '../../../shared/geometry/rings';
import { boxRing, wallBand } from '../scene/outlines';
import { railingLines } from './railingLines';

/** The free regions between walls and other room boundaries, as a grid of square cells. */
export interface RoomRaster {
  /** Cell size in metres. */
  readonly cell: number;
  /** Lower left corner of the grid. */
  readonly x0: number;
  readonly y0: number;
  /** Width in cells. */
  readonly w: number;
  readonly h: number;
  /** Region of each cell, or 0 for a boundary. Rows are ordered from bottom to top. */
  readonly labels: Int32Array;
  /** Regions that reach the edge of the grid: the outside, and rooms connected to it by a gap. */
  readonly open: ReadonlySet<number>;
  /** Number of cells in each region. */
  readonly sizes: ReadonlyMap<number, number>;
  readonly outlines: Map<number, PlanRing>;
  /** Centre of the covered area, or null if the grid covers the whole plan. */
  readonly around: PlanPoint | null;
}

const MAX_CELLS = 3_000_000;
/**
 * Maximum distance in metres from the given point that the grid covers. A wall far away would otherwise make
 * the cells larger than rooms.
 */
const REACH = 200;
const SEPARATORS = new Set(['Room Separation Lines', '<Room Separation>']);
/** Value in `labels` for cells that have no region yet. */
const FREE = -1;

export function isRoomBoundary({ type, opening, category }: PlanElement): boolean {
  if (type === 'Wall' || opening) return true;
  if (type === 'Column' && category !== 'Structural Columns') return true;
  return category !== undefined && SEPARATORS.has(category);
}

export function buildRoomRaster(
  elements: readonly PlanElement[],
  filter: (element: PlanElement) => boolean = isRoomBoundary,
  point: PlanPoint | null = null,
): RoomRaster {
  const boundaries = withoutFilledOpenings(elements.filter(filter));
  const rings = boundaries.flatMap(roomBoundaryRings).filter(({ length }) => length >= 3);
  const lines = boundaries.flatMap(roomBoundaryLines).filter(({ length }) => length >= 2);
  const allBounds = [...rings, ...lines].reduce(extendBounds, EMPTY_BOUNDS);
  const isWide = (allBounds.maxX - allBounds.minX) * (allBounds.maxY - allBounds.minY) > (2 * REACH) ** 2;
  const around = isWide ? point : null;
  const bounds = around ? boundsAround(around, allBounds) : allBounds;
  if (bounds.minX > bounds.maxX) {
    const nothing = {
      labels: new Int32Array(),
      open: new Set<number>(),
      sizes: new Map(),
      outlines: new Map(),
    };
    return { cell: 1, x0: 0, y0: 0, w: 0, h: 0, ...nothing, around };
  }

  const width = bounds.maxX - bounds.minX;
  const height = bounds.maxY - bounds.minY;
  let cell = Math.min(0.25, Math.max(0.05, Math.sqrt(Math.max(1, width * height) / 1_500_000)));
  while ((width / cell + 4) * (height / cell + 4) > MAX_CELLS) cell *= 1.25;
  // An empty margin around the plan, which connects everything outside the building.
  const x0 = bounds.minX - 2 * cell;
  const y0 = bounds.minY - 2 * cell;
  const grid = {
    cell,
    x0,
    y0,
    w: Math.ceil((bounds.maxX - x0) / cell) + 2,
    h: Math.ceil((bounds.maxY - y0) / cell) + 2,
  };
  const labels = new Int32Array(grid.w * grid.h).fill(FREE);
  for (const ring of rings) {
    eachEdge(ring, (a, b) => markEdge(grid, labels, a, b));
    fillRing(grid, labels, ring);
  }
  for (const line of lines) {
    line.forEach((point, at) => {
      const last = line[at - 1];
      if (last) markEdge(grid, labels, last, point);
    });
  }
  return {
    ...grid,
    labels,
    ...labelRegions(grid, labels),
    outlines: new Map(),
    around,
  };
}

const boundsAround = ({ x, y }: PlanPoint, { minX, minY, maxX, maxY }: Bounds2): Bounds2 => ({
  minX: Math.max(minX, x - REACH),
  minY: Math.max(minY, y - REACH),
  maxX: Math.min(maxX, x + REACH),
  maxY: Math.min(maxY, y + REACH),
});

/**
 * Builds the raster on first use, and again after the elements have changed or the point has moved far away.
 */
export class RoomRasterCache {
  #last: { readonly of: readonly PlanElement[]; readonly raster: RoomRaster } | null = null;

  at(
    elements: readonly PlanElement[],
    point: PlanPoint,
    filter: (element: PlanElement) => boolean,
  ): RoomRaster {
    const { of, raster } = this.#last ?? {};
    const isNear = !raster?.around || pointDistance(raster.around, point) < REACH / 2;
    if (raster && of === elements && isNear) return raster;
    const built = buildRoomRaster(elements, filter, point);
    this.#last = { of: elements, raster: built };
    return built;
  }
}

/** Returns the region at a point, 0 on a boundary, or -1 outside the grid. */
export function roomLabelAt({ cell, x0, y0, w, h, labels }: RoomRaster, { x, y }: PlanPoint): number {
  const column = Math.floor((x - x0) / cell);
  const row = Math.floor((y - y0) / cell);
  if (column < 0 || row < 0 || column >= w || row >= h) return -1;
  return labels[row * w + column] ?? -1;
}

/** Returns the area of a region in square metres. */
export function roomArea({ sizes, cell }: RoomRaster, label: number): number {
  return (sizes.get(label) ?? 0) * cell * cell;
}

/**
 * Removes the doors and windows of walls that are filled without gaps. Often only an upright box is known of them,
 * which would cover parts of the rooms in a turned building.
 */
function withoutFilledOpenings(boundaries: readonly PlanElement[]): readonly PlanElement[] {
  const filled = new Set(boundaries.filter(isFilledWall).map(({ guid }) => guid));
  return boundaries.filter(({ opening }) => !opening?.owner || !filled.has(opening.owner));
}

const isFilledWall = ({ wall }: PlanElement): boolean =>
  wall !== undefined && pointDistance(wall.a, wall.b) > 1e-6;

function roomBoundaryRings(element: PlanElement): readonly PlanRing[] {
  const { wall, cut, box } = element;
  if (wall && isFilledWall(element)) return [wallBand(wall)];
  if (cut?.length) return cut;
  return box && railingLines(element).length === 0 ? [boxRing(box)] : [];
}

function roomBoundaryLines(element: PlanElement): readonly PlanRing[] {
  const { polyline, symbol, cut } = element;
  if (polyline) return [polyline.points];
  return symbol && !cut ? symbol.map(({ points }) => points) : railingLines(element);
}

type Grid = Pick<RoomRaster, 'cell' | 'x0' | 'y0' | 'w' | 'h'>;

/** Marks the cells along an edge in steps of half a cell, so that no gap remains. */
function markEdge({ cell, x0, y0, w, h }: Grid, labels: Int32Array, a: PlanPoint, b: PlanPoint): void {
  const steps = Math.max(1, Math.ceil((2 * pointDistance(a, b)) / cell));
  for (let step = 0; step <= steps; step++) {
    const column = Math.floor((a.x + ((b.x - a.x) * step) / steps - x0) / cell);
    const row = Math.floor((a.y + ((b.y - a.y) * step) / steps - y0) / cell);
    if (column >= 0 && row >= 0 && column < w && row < h) labels[row * w + column] = 0;
  }
}

function fillRing({ cell, x0, y0, w, h }: Grid, labels: Int32Array, ring: PlanRing): void {
  const { minY, maxY } = extendBounds(EMPTY_BOUNDS, ring);
  const columnOf = (x: number) => Math.min(w - 1, Math.max(0, Math.floor((x - x0) / cell)));
  const lastRow = Math.min(h - 1, Math.floor((maxY - y0) / cell));
  for (let row = Math.max(0, Math.floor((minY - y0) / cell)); row <= lastRow; row++) {
    const y = y0 + (row + 0.5) * cell;
    const crossings: number[] = [];
    eachEdge(ring, (p, q) => {
      if (p.y <= y !== q.y <= y) crossings.push(p.x + ((y - p.y) / (q.y - p.y)) * (q.x - p.x));
    });
    crossings.sort((one, other) => one - other);
    for (let at = 0; at + 1 < crossings.length; at += 2) {
      const [from = 0, to = 0] = crossings.slice(at, at + 2);
      if (to < x0 || from > x0 + w * cell) continue;
      labels.fill(0, row * w + columnOf(from), row * w + columnOf(to) + 1);
    }
  }
}

/** Fills each free region with its own label. Only cells that share a side are connected. */
function labelRegions({ w, h }: Grid, labels: Int32Array): Pick<RoomRaster, 'open' | 'sizes'> {
  const open = new Set<number>();
  const sizes = new Map<number, number>();
  const waiting = new Int32Array(labels.length);
  for (let first = 0; first < labels.length; first++) {
    if (labels[first] !== FREE) continue;
    const label = sizes.size + 1;
    let count = 0;
    let size = 0;
    const visit = (cell: number) => {
      if (labels[cell] !== FREE) return;
      labels[cell] = label;
      waiting[count++] = cell;
    };
    visit(first);
    while (count > 0) {
      const cell = waiting[--count] ?? 0;
      size++;
      const column = cell % w;
      const row = Math.floor(cell / w);
      if (column === 0 || row === 0 || column === w - 1 || row === h - 1) open.add(label);
      if (column > 0) visit(cell - 1);
      if (column < w - 1) visit(cell + 1);
      if (row > 0) visit(cell - w);
      if (row < h - 1) visit(cell + w);
    }
    sizes.set(label, size);
  }
  return { open, sizes };
}
