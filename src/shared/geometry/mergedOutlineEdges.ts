import type { PlanPoint, PlanRing } from '../cad/plan';
import { pointDistance } from './rings';

export interface OutlineItem {
  readonly ring: PlanRing;
  /** Rings of one group flow together: the edges between them vanish. */
  readonly group: unknown;
  /** The draw level; 0 when absent. */
  readonly level?: number;
}

export interface OutlineEdge {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  readonly level: number;
}

/** Metres. Ends that fall on the same point of this grid are one; shorter edges are dropped. */
export const EDGE_GRID = 1e-4;

interface SharedEdge {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  readonly group: unknown;
  level: number;
  count: number;
  /** Lies between two rings of the first one's group. */
  inner: boolean;
}

/** The outlines of many rings drawn as one, as of walls that join: first the edges that several share. */
export function mergedOutlineEdges(items: readonly OutlineItem[]): OutlineEdge[] {
  const corners = new Map<string, number>();
  const cornerOf = ({ x, y }: PlanPoint): number => {
    const key = `${Math.round(x / EDGE_GRID)}|${Math.round(y / EDGE_GRID)}`;
    const corner = corners.get(key) ?? corners.size;
    corners.set(key, corner);
    return corner;
  };

  const edges = new Map<number, SharedEdge>();
  for (const { ring, group, level = 0 } of items) {
    const numbers = ring.map(cornerOf);
    ring.forEach((a, at) => {
      const next = (at + 1) % ring.length;
      const b = ring[next] ?? a;
      if (pointDistance(a, b) < EDGE_GRID) return;
      const [from, to] = [numbers[at] ?? 0, numbers[next] ?? 0];
      // Both numbers in one: there are far fewer corners than 2^26.
      const key = Math.min(from, to) * 2 ** 26 + Math.max(from, to);
      const known = edges.get(key);
      if (!known) {
        edges.set(key, { a, b, group, level, count: 1, inner: false });
        return;
      }
      known.count++;
      known.level = Math.max(known.level, level);
      known.inner ||= known.group === group;
    });
  }

  const shown = [...edges.values()].filter(({ inner }) => !inner);
  const shared = shown.filter(({ count }) => count > 1);
  const single = shown.filter(({ count }) => count === 1);
  return [...shared, ...single].map(({ a, b, level }) => ({ a, b, level }));
}
