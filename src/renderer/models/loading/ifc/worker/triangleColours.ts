import { IFCINDEXEDCOLOURMAP } from 'web-ifc';
import type { Colour } from '../records';
import { type IfcLines, numberOf, refsOf } from './IfcLines';

/** Colours of the single triangles of a shape. */
export interface TriangleColours {
  readonly colours: readonly Colour[];
  /** Returns the index of each triangle's colour, for the number of triangles that the reader returns. */
  readonly indexes: (triangleCount: number) => readonly number[];
}

/** Maximum number of colours of a shape. Each needs a material, which takes time in every frame. */
const MAX_COLOURS = 200;

/** Reads the colours of triangles, keyed by the representation item that consists of them. */
export function readTriangleColours(lines: IfcLines): ReadonlyMap<number, TriangleColours> {
  const found = new Map<number, TriangleColours>();
  for (const id of lines.idsOf(IFCINDEXEDCOLOURMAP)) {
    const line = lines.read(id);
    const [item] = refsOf(line?.MappedTo);
    const [list] = refsOf(line?.Colours);
    const alpha = numberOf(line?.Opacity) ?? 1;
    const colours = listIn(list === undefined ? undefined : lines.read(list)?.ColourList).map(
      (colour): Colour => {
        const [red = 0, green = 0, blue = 0] = listIn(colour).map((part) => numberOf(part) ?? 0);
        return [red, green, blue, alpha];
      },
    );
    // The numbers in the file begin with 1.
    const stated = listIn(line?.ColourIndex).map((index) => (numberOf(index) ?? 1) - 1);
    if (item === undefined || !stated.every((index) => colours[index])) continue;

    const indexes = (triangleCount: number) => {
      if (new Set(stated).size <= MAX_COLOURS) {
        if (stated.length === triangleCount) return stated;
        // The reader skips triangles without an area.
        const triangles = listIn(lines.read(item)?.CoordIndex).map((corners) =>
          listIn(corners).map(numberOf),
        );
        const drawn = stated.filter((_, triangle) => new Set(triangles[triangle]).size === 3);
        if (drawn.length === triangleCount) return drawn;
      }
      // An opening has cut the shape into other triangles.
      return Array<number>(triangleCount).fill(mostFrequent(stated));
    };
    found.set(item, { colours, indexes });
  }
  return found;
}

const listIn = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

function mostFrequent(indexes: readonly number[]): number {
  const counts = new Map<number, number>();
  for (const index of indexes) counts.set(index, (counts.get(index) ?? 0) + 1);
  const [[index] = [0]] = [...counts].sort(([, a], [, b]) => b - a);
  return index;
}
