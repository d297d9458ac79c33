/*
 * Reads VML, the older language for drawings in Word files. Word also writes it beside newer drawings, for
 * programs that don't know these.
 */

/** Unit of lengths in newer drawings, per point. */
export const EMU = 12_700;

const UNITS: Readonly<Record<string, number>> = {
  pt: 1,
  pc: 12,
  in: 72,
  cm: 72 / 2.54,
  mm: 72 / 25.4,
  emu: 1 / EMU,
};
const PIXEL = 0.75;

/** Position and size in points. */
export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** Returns a length in points. One without a unit counts pixels. */
export function lengthOf(text: string | null = ''): number {
  const [, digits = '', unit = ''] = /^\s*(-?[\d.]+)([a-z]*)/i.exec(text ?? '') ?? [];
  return Number(digits) * (UNITS[unit.toLowerCase()] ?? PIXEL) || 0;
}

/** Returns a number such as `.5`, `32768f` or `5898240fd`, where `f` stands for a 65536th. */
export function numberOf(text: string | null | undefined, fallback = 0): number {
  const number = Number.parseFloat(text ?? '');
  if (Number.isNaN(number)) return fallback;
  return text?.includes('f') ? number / 65_536 : number;
}

/** Returns a colour without the index in a palette that may follow, as in `#1f4e79 [3204]`. */
export const colourOf = (text: string | null | undefined, fallback: string): string =>
  /^#?\w+/.exec(text ?? '')?.[0] ?? fallback;

/** Returns the two numbers of a size or a point. */
export function pairOf(
  text: string | null,
  read: (text: string) => number = Number,
): readonly [number, number] {
  const [x = '', y = ''] = (text ?? '').split(',');
  return [read(x) || 0, read(y) || 0];
}

export function styleOf(shape: Element): ReadonlyMap<string, string> {
  const rules = (shape.getAttribute('style') ?? '').split(';').map((rule) => rule.split(':'));
  return new Map(rules.map(([name = '', value = '']) => [name.trim(), value.trim()]));
}

/** Whether an attribute has a value that means yes, in VML or in a newer drawing. */
export const isOn = (element: Element | null | undefined, name: string, fallback = false): boolean => {
  const value = element?.getAttribute(name);
  return value ? /^(t|true|1|on)$/.test(value) : fallback;
};

/** Whether an object is in a table, where Word measures its position from the cell. */
export const isInCell = (object: Element | null): boolean =>
  object?.closest('tc, txbxContent')?.localName === 'tc';

/** Returns position and size of a shape, in the unit of the callback. Lines state their ends instead. */
export function boxOf(shape: Element, read: (text: string) => number): Box {
  const style = styleOf(shape);
  const length = (name: string) => read(style.get(name) ?? '') || 0;
  if (shape.localName !== 'line') {
    return { left: length('left'), top: length('top'), width: length('width'), height: length('height') };
  }
  const [x1, y1] = pairOf(shape.getAttribute('from'), read);
  const [x2, y2] = pairOf(shape.getAttribute('to'), read);
  return {
    left: Math.min(x1, x2),
    top: Math.min(y1, y2),
    width: Math.abs(x2 - x1),
    height: Math.abs(y2 - y1),
  };
}

/** Returns position and size of a shape that isn't in a group. */
export function frameOf(shape: Element): Box {
  const style = styleOf(shape);
  const box = boxOf(shape, lengthOf);
  return {
    ...box,
    left: box.left + lengthOf(style.get('margin-left')),
    top: box.top + lengthOf(style.get('margin-top')),
  };
}
