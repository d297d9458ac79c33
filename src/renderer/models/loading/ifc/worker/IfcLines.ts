import type { IfcAPI, Vector } from 'web-ifc';

export type IfcLine = Readonly<Record<string, unknown>> & { readonly type: number };

/**
 * Reads the lines of an open file. Lines that can't be read count as missing, because many files have faulty
 * lines.
 */
export class IfcLines {
  constructor(
    private readonly api: IfcAPI,
    private readonly model: number,
  ) {}

  idsOf(type: number): readonly number[] {
    return attempt(() => listOf(this.api.GetLineIDsWithType(this.model, type))) ?? [];
  }

  read(id: number): IfcLine | undefined {
    return attempt(() => this.api.GetLine(this.model, id)) ?? undefined;
  }

  /** Returns all numbers of a line, also those in lists. */
  numbersOf(id: number): readonly number[] {
    const values: unknown = attempt(() => this.api.GetRawLineData(this.model, id).arguments);
    return [values].flat(2).map((value) => Number(contentOf(value)));
  }
}

/** Returns a list of the library as an array. Its own iterator takes twice as long. */
export function listOf<Item>(list: Vector<Item>): Item[] {
  return Array.from({ length: list.size() }, (_, at) => list.get(at));
}

function attempt<Result>(read: () => Result): Result | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

const contentOf = (attribute: unknown) =>
  (attribute as { readonly value?: unknown } | null | undefined)?.value;

export function textOf(attribute: unknown): string | undefined {
  const value = contentOf(attribute);
  return typeof value === 'string' ? value : undefined;
}

export function numberOf(attribute: unknown): number | undefined {
  const value = contentOf(attribute);
  return typeof value === 'number' ? value : undefined;
}

/** Returns the ids of the lines that an attribute refers to. */
export function refsOf(attribute: unknown): readonly number[] {
  return [attribute ?? []].flat().flatMap((one) => numberOf(one) ?? []);
}
