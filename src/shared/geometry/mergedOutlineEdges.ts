import type { PlanPoint, PlanRing } from '../cad/plan';
import { pointDistance } from './rings';

export interface OutlineItem {
  readonly ring: PlanRing;
  /** Edges between rings of the same group are left out. */
  readonly group: unknown;
  /** Drawing level; 0 if missing. */
  readonly level?: number;
  /** Id of the element to which the ring belongs. */
  readonly element?: string;
}

export interface OutlineEdge {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  readonly level: number;
  /** Ids of the elements that have this edge. */
  readonly elements: readonly string[];
}

/**
 * Grid size in metres. Points that round to the same grid point count as equal, and shorter edges are
 * dropped.
 */
const EDGE_GRID = 1e-4;

interface SharedEdge {
  /** Number of the second corner. */
  readonly end: number;
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  readonly group: unknown;
  elements: readonly string[];
  level: number;
  count: number;
  /** Whether the edge also belongs to another ring of `group`. Such inner edges are left out. */
  inner: boolean;
}

/** Combines the outlines of many rings, for example of connected walls. The rings are added one at a time. */
export class MergedOutlines {
  readonly #edges: SharedEdge[] = [];
  /** Edges of each corner that lead to a corner with a higher number. */
  readonly #edgesFrom: SharedEdge[][] = [];
  #cornerOf: ReturnType<typeof cornerNumbers> | undefined;

  add({ ring, group, level = 0, element }: OutlineItem): void {
    this.#cornerOf ??= cornerNumbers(ring[0]);
    const cornerOf = this.#cornerOf;
    const elements = element === undefined ? [] : [element];
    let a = ring[0];
    let from = a ? cornerOf(a) : 0;
    for (let index = 1; index <= ring.length; index++) {
      const b = ring[index % ring.length];
      const to = b ? cornerOf(b) : 0;
      if (a && b && pointDistance(a, b) >= EDGE_GRID) {
        const end = Math.max(from, to);
        const start = Math.min(from, to);
        this.#edgesFrom[start] ??= [];
        const edgesFrom = this.#edgesFrom[start];
        const known = edgesFrom.find((edge) => edge.end === end);
        if (known) {
          known.count++;
          known.level = Math.max(known.level, level);
          known.inner ||= known.group === group;
          if (!elements.every((id) => known.elements.includes(id))) {
            known.elements = [...known.elements, ...elements];
          }
        } else {
          const edge = { end, a, b, group, elements, level, count: 1, inner: false };
          edgesFrom.push(edge);
          this.#edges.push(edge);
        }
      }
      a = b;
      from = to;
    }
  }

  /** Returns the outline edges. Edges that several rings share come first. */
  edges(): OutlineEdge[] {
    const shared: OutlineEdge[] = [];
    const single: OutlineEdge[] = [];
    for (const { a, b, level, elements, count, inner } of this.#edges) {
      if (!inner) (count > 1 ? shared : single).push({ a, b, level, elements });
    }
    return [...shared, ...single];
  }
}

export function mergedOutlineEdges(items: readonly OutlineItem[]): OutlineEdge[] {
  const outlines = new MergedOutlines();
  for (const item of items) outlines.add(item);
  return outlines.edges();
}

/** Returns a function that numbers points. Points that round to the same grid point get the same number. */
function cornerNumbers(origin: PlanPoint = { x: 0, y: 0 }): (point: PlanPoint) => number {
  const numbers = new Map<number | string, number>();
  const firstColumn = Math.round(origin.x / EDGE_GRID);
  const firstRow = Math.round(origin.y / EDGE_GRID);
  return ({ x, y }) => {
    const column = Math.round(x / EDGE_GRID) - firstColumn;
    const row = Math.round(y / EDGE_GRID) - firstRow;
    // For distances of a few kilometres, both coordinates fit into one number, which a map finds much faster
    // than a string.
    const isNear = Math.abs(column) < 2 ** 26 && Math.abs(row) < 2 ** 26;
    const key = isNear ? column * 2 ** 27 + row : `${column}|${row}`;
    const known = numbers.get(key);
    if (known !== undefined) return known;
    numbers.set(key, numbers.size);
    return numbers.size - 1;
  };
}
