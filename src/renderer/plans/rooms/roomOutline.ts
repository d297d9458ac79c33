import type { PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import type { RoomRaster } from './roomRaster';

/** Returns the simplified outline of a region. The last point repeats the first. */
export const roomOutline = (raster: RoomRaster, label: number): PlanRing =>
  simplifyRing(tracedOutline(raster, label), 0.75 * raster.cell);

/** Returns the outline of a region along the edges of its cells, with a point at each cell corner. */
export function tracedOutline(raster: RoomRaster, label: number): PlanRing {
  const cached = raster.outlines.get(label);
  if (cached) return cached;
  const { cell, x0, y0, w } = raster;
  const outline = longestLoop(edgesAround(raster, label)).map((corner) => ({
    x: x0 + (corner % (w + 1)) * cell,
    y: y0 + Math.floor(corner / (w + 1)) * cell,
  }));
  raster.outlines.set(label, outline);
  return outline;
}

/**
 * Returns the cell edges between this region and others, keyed by their start corner. The region lies to the
 * left of each edge.
 */
function edgesAround({ w, h, labels }: RoomRaster, label: number): Map<number, number[]> {
  const edges = new Map<number, number[]>();
  const isOf = (column: number, row: number) =>
    column >= 0 && row >= 0 && column < w && row < h && labels[row * w + column] === label;
  const add = (from: number, to: number) => {
    const group = edges.get(from);
    if (group) group.push(to);
    else edges.set(from, [to]);
  };
  for (let row = 0; row < h; row++) {
    for (let column = 0; column < w; column++) {
      if (labels[row * w + column] !== label) continue;
      const corner = row * (w + 1) + column;
      const above = corner + w + 1;
      if (!isOf(column, row - 1)) add(corner, corner + 1);
      if (!isOf(column + 1, row)) add(corner + 1, above + 1);
      if (!isOf(column, row + 1)) add(above + 1, above);
      if (!isOf(column - 1, row)) add(above, corner);
    }
  }
  return edges;
}

/** Returns the outer outline. Holes form shorter loops. */
function longestLoop(edges: Map<number, number[]>): readonly number[] {
  let longest: readonly number[] = [];
  for (const [start, leaving] of edges) {
    while (leaving.length > 0) {
      const loop: number[] = [];
      let at: number | undefined = start;
      do {
        loop.push(at);
        at = edges.get(at)?.pop();
      } while (at !== undefined && at !== start);
      if (loop.length > longest.length) longest = loop;
    }
  }
  return longest;
}

function simplifyRing(points: PlanRing, tolerance: number): PlanRing {
  const [first] = points;
  if (!first || points.length < 4) return points;
  let split = 0;
  let farthest = 0;
  points.forEach((point, at) => {
    const distance = pointDistance(first, point);
    if (distance > farthest) [split, farthest] = [at, distance];
  });
  const firstHalf = simplifyPolyline(points.slice(0, split + 1), tolerance);
  const secondHalf = simplifyPolyline([...points.slice(split), first], tolerance);
  return [...firstHalf, ...secondHalf.slice(1)];
}

/** Removes points that lie within the tolerance of the simplified line. */
export function simplifyPolyline(points: PlanRing, tolerance: number): PlanRing {
  if (points.length < 4) return points;
  const kept = new Set([0, points.length - 1]);
  const spans: [from: number, to: number][] = [[0, points.length - 1]];
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [from, to] = span;
    const a = points[from];
    const b = points[to];
    if (!a || !b) continue;
    let farthest = from;
    let most = tolerance;
    for (let at = from + 1; at < to; at++) {
      const distance = distanceFromLine(points[at] ?? a, a, b);
      if (distance > most) [farthest, most] = [at, distance];
    }
    if (farthest === from) continue;
    kept.add(farthest);
    spans.push([from, farthest], [farthest, to]);
  }
  return points.filter((_, at) => kept.has(at));
}

function distanceFromLine(point: PlanPoint, a: PlanPoint, b: PlanPoint): number {
  const cross = (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);
  return Math.abs(cross) / (pointDistance(a, b) || 1);
}
