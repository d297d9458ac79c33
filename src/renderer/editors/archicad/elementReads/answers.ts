/** What Archicad's answers have in common. */

/** Archicad takes longer with more elements than it may before others have to wait. */
const MOST_ELEMENTS = 500;

export function batches<Item>(items: readonly Item[], size = MOST_ELEMENTS): readonly (readonly Item[])[] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, at) =>
    items.slice(at * size, (at + 1) * size),
  );
}

/** Null where they differ, or one of them is not known. */
export function commonValue<Value>(values: readonly (Value | undefined)[]): Value | null {
  const [first] = values;
  return first !== undefined && values.every((value) => value === first) ? first : null;
}
