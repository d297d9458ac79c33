import { roundTo } from '../../shared/geometry/roundTo';
import type { CountsByType } from '../../shared/records/look';
import { countLabel } from '../kit/text/text';

/** Formats a length for titles and notes. */
export const metres = (value: number): string => roundTo(value, 2).toFixed(2);

const typeOf = ({ type }: { readonly type?: string }) => type || 'Element';

/** Returns the number of elements of each type, most frequent first. */
export function typeCounts(
  elements: Iterable<{ readonly type?: string }>,
): readonly (readonly [type: string, count: number])[] {
  const counts = new Map<string, number>();
  for (const element of elements) {
    const type = typeOf(element);
    counts.set(type, (counts.get(type) ?? 0) + 1);
  }
  return [...counts].sort(([, one], [, other]) => other - one);
}

/** Returns the number of elements of each type. Beyond `most` types, the others are counted together. */
export function countsByType(elements: Iterable<{ readonly type?: string }>, most: number): CountsByType {
  const counts = typeCounts(elements);
  const others = counts.slice(most);
  const listed = Object.fromEntries(counts.slice(0, most));
  if (others.length === 0) return listed;
  const total = others.reduce((sum, [, count]) => sum + count, 0);
  return { ...listed, [`(${countLabel(others.length, 'other type')})`]: total };
}

/** Normalizes a type name for comparison: "IfcWallStandardCase", "walls" and "WALL" all become "wall". */
export function normaliseTypeName(name: string, { revit = false } = {}): string {
  let type = name.toLowerCase().replace(/[\s_-]/g, '');
  if (revit) type = type.replace(/^ost/, '');
  return type
    .replace(/^ifc/, '')
    .replace(/(?:standardcase|elementedcase)$/, '')
    .replace(/(?<=...)s$/, '');
}

/**
 * Whether an entry of the agent matches a type. Entries with fewer than four letters must match the whole
 * name.
 */
export function matchesType(entry: string, type: string): boolean {
  return entry !== '' && (type === entry || (entry.length >= 4 && type.startsWith(entry)));
}
