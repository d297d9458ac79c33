import { roundTo } from '../../shared/geometry/roundTo';
import type { CountsByType } from '../../shared/records/look';

/** A length as titles and notes write it. */
export const metres = (value: number): string => roundTo(value, 2).toFixed(2);

const typeOf = ({ type }: { readonly type?: string }) => type || 'Element';

/** Each type with its count, the most frequent first, else in the order in which they are met. */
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

export function countsByType(elements: Iterable<{ readonly type?: string }>, most: number): CountsByType {
  return Object.fromEntries(typeCounts(elements).slice(0, most));
}

/** The form in which types are compared: "IfcWallStandardCase", "walls" and "WALL" all become "wall". */
export function normaliseTypeName(name: string, { revit = false } = {}): string {
  let type = name.toLowerCase().replace(/[\s_-]/g, '');
  if (revit) type = type.replace(/^ost/, '');
  return type
    .replace(/^ifc/, '')
    .replace(/(?:standardcase|elementedcase)$/, '')
    .replace(/(?<=...)s$/, '');
}

/** Whether an entry, as the agent writes it, means this type. Few letters must be the whole name. */
export function matchesType(entry: string, type: string): boolean {
  return entry !== '' && (type === entry || (entry.length >= 4 && type.startsWith(entry)));
}
