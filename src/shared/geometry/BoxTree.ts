import { type Bounds2, EMPTY_BOUNDS, joinBounds } from './bounds';

const FAN = 16;

interface Node {
  readonly bounds: Bounds2;
  /** Index of the item in the list; missing in nodes that have children. */
  readonly item?: number;
  readonly children: readonly Node[];
}

/** Finds the boxes of a list that touch an area, without checking all of them. The list must not change. */
export class BoxTree {
  readonly #root: Node;

  constructor(boxes: readonly Bounds2[]) {
    let nodes: Node[] = boxes.map((bounds, item) => ({ bounds, item, children: [] }));
    do nodes = packed(nodes);
    while (nodes.length > 1);
    this.#root = nodes[0] ?? { bounds: EMPTY_BOUNDS, children: [] };
  }

  /** Returns the indexes of all boxes that touch the given box, in no particular order. */
  search({ minX, minY, maxX, maxY }: Bounds2): number[] {
    const found: number[] = [];
    const open = [this.#root];
    for (let node = open.pop(); node; node = open.pop()) {
      const { bounds, item, children } = node;
      if (bounds.minX > maxX || bounds.maxX < minX || bounds.minY > maxY || bounds.maxY < minY) continue;
      if (item === undefined) open.push(...children);
      else found.push(item);
    }
    return found;
  }
}

/**
 * Groups neighbouring nodes: sorts them into columns from left to right, and each column from bottom to top.
 */
function packed(nodes: readonly Node[]): Node[] {
  const columnSize = FAN * Math.ceil(Math.sqrt(nodes.length / FAN));
  const columns = inGroups(
    [...nodes].sort((a, b) => a.bounds.minX + a.bounds.maxX - b.bounds.minX - b.bounds.maxX),
    columnSize,
  );
  return columns.flatMap((column) =>
    inGroups(
      column.sort((a, b) => a.bounds.minY + a.bounds.maxY - b.bounds.minY - b.bounds.maxY),
      FAN,
    ).map((children) => ({
      bounds: children.reduce((bounds, child) => joinBounds(bounds, child.bounds), EMPTY_BOUNDS),
      children,
    })),
  );
}

function inGroups<Item>(items: readonly Item[], size: number): Item[][] {
  const groups: Item[][] = [];
  for (let index = 0; index < items.length; index += size) groups.push(items.slice(index, index + size));
  return groups;
}
