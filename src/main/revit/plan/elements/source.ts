import type { PlanBox, PlanElement, PlanPoint, PlanRing, Rgb } from '../../../../shared/cad/plan';
import { recordsOf } from '../../../../shared/read';
import { boxRing, type Fields, loopsOf, ringOf } from '../values';

/** What Revit tells of an element, with what most kinds read of it. */
export interface ElementSource {
  readonly record: Fields;
  /** Such as "OST_Walls"; empty for none. */
  readonly builtin: string;
  readonly box: PlanBox | undefined;
  readonly props: Fields;
  readonly line: Fields;
  /** Of that line, when both are known. */
  readonly ends: { readonly a: PlanPoint; readonly b: PlanPoint } | null;
}

/** What an element has for its kind, beside what all have. */
export type ElementParts = Partial<PlanElement>;

type PlanRep = NonNullable<PlanElement['planRep']>;

export function planRepOf({ record: { rep } }: ElementSource, otherwise: PlanRep): PlanRep {
  if (rep === 'cut' || rep === 'overhead') return rep;
  return rep === 'projected' ? 'below' : otherwise;
}

/** Its cut faces, each an outer loop; else the loops that older versions of the extension send. */
export function cutLoopsOf({ cut_polys, cut }: Fields): readonly PlanRing[] {
  const outers = recordsOf(cut_polys)
    .map(({ outer }) => ringOf(outer))
    .filter(({ length }) => length >= 3);
  return outers.length > 0 ? outers : loopsOf(cut);
}

/** The first that is not empty, or undefined when only the box is left and there is none. */
export function ringsOrBox(
  box: PlanBox | undefined,
  ...choices: readonly (readonly PlanRing[])[]
): readonly PlanRing[] | undefined {
  return choices.find(({ length }) => length > 0) ?? (box && [boxRing(box)]);
}

/** "#" and six hexadecimal digits. */
export function colourOf(value: unknown): Rgb | undefined {
  const digits = typeof value === 'string' && /^\s*#([\da-f]{6})\s*$/i.exec(value)?.[1];
  if (!digits) return undefined;
  const part = (from: number) => Number.parseInt(digits.slice(from, from + 2), 16) / 255;
  return [part(0), part(2), part(4)];
}
