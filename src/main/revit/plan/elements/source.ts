import type { PlanBox, PlanElement, PlanPoint, PlanRing, Rgb } from '../../../../shared/cad/plan';
import { recordsOf } from '../../../../shared/read';
import { boxRing, type Fields, loopsOf, ringOf } from '../values';

/** A record from Revit, with the fields that most kinds of element need. */
export interface ElementSource {
  readonly record: Fields;
  /** Built-in category, such as "OST_Walls". Empty if there is none. */
  readonly builtin: string;
  readonly box: PlanBox | undefined;
  readonly props: Fields;
  readonly line: Fields;
  /** End points of the line, if both are known. */
  readonly ends: { readonly a: PlanPoint; readonly b: PlanPoint } | null;
}

/** Fields that an element has in addition to those shared by all kinds. */
export type ElementParts = Partial<PlanElement>;

type PlanRep = NonNullable<PlanElement['planRep']>;

export function planRepOf({ record: { rep } }: ElementSource, otherwise: PlanRep): PlanRep {
  if (rep === 'cut' || rep === 'overhead') return rep;
  return rep === 'projected' ? 'below' : otherwise;
}

/**
 * Returns the outer loops of the cut faces. Falls back to the loops that older versions of the extension
 * send.
 */
export function cutLoopsOf({ cut_polys, cut }: Fields): readonly PlanRing[] {
  const outers = recordsOf(cut_polys)
    .map(({ outer }) => ringOf(outer))
    .filter(({ length }) => length >= 3);
  return outers.length > 0 ? outers : loopsOf(cut);
}

/** Returns the first choice that isn't empty, or else the outline of the box, or undefined without a box. */
export function ringsOrBox(
  box: PlanBox | undefined,
  ...choices: readonly (readonly PlanRing[])[]
): readonly PlanRing[] | undefined {
  return choices.find(({ length }) => length > 0) ?? (box && [boxRing(box)]);
}

/** Parses a colour written as "#" and six hexadecimal digits. */
export function colourOf(value: unknown): Rgb | undefined {
  const digits = typeof value === 'string' && /^\s*#([\da-f]{6})\s*$/i.exec(value)?.[1];
  if (!digits) return undefined;
  const part = (from: number) => Number.parseInt(digits.slice(from, from + 2), 16) / 255;
  return [part(0), part(2), part(4)];
}
