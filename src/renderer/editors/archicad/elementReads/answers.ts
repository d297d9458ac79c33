/** Maximum number of elements in one request. Larger ones would delay other requests to Archicad. */
const MAX_ELEMENTS = 500;

export function batches<Item>(items: readonly Item[], size = MAX_ELEMENTS): readonly (readonly Item[])[] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, at) =>
    items.slice(at * size, (at + 1) * size),
  );
}

/** Returns null if the values differ or one of them is unknown. */
export function commonValue<Value>(values: readonly (Value | undefined)[]): Value | null {
  const [first] = values;
  return first !== undefined && values.every((value) => value === first) ? first : null;
}
