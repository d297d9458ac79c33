import { pairOf } from './vml';

export type Point = readonly [x: number, y: number];

/** Part of an outline. */
export interface PathPart {
  /** Letters of SVG's path language, each with its points. */
  readonly steps: readonly (readonly [letter: string, points: readonly Point[]])[];
  readonly isFilled: boolean;
  readonly isStroked: boolean;
}

/** Letter in SVG and number of points for each command that draws to points. `t`, `r` and `v` are relative. */
const DRAWN: Readonly<Record<string, readonly [letter: string, count: number]>> = {
  m: ['M', 1],
  t: ['M', 1],
  l: ['L', 1],
  r: ['L', 1],
  c: ['C', 3],
  v: ['C', 3],
};
const COMMAND = /\s*(nf|ns|qx|qy|[mlcxetrv])([^a-z]*)/g;
/** Length of the handles that turn a curve into a quarter of an ellipse, as a part of its radius. */
const QUARTER = 0.5523;

/** Returns the size of the coordinates in which the outline of a shape is written. */
export const sizeOf = (shape: Element, type: Element | undefined): Point =>
  pairOf(shape.getAttribute('coordsize') ?? type?.getAttribute('coordsize') ?? '1000,1000');

/**
 * Returns the outline of a shape, or null if it has none or one with arcs. The outline, its formulas and default
 * adjustments are often those of the type of the shape.
 */
export function readPath(shape: Element, type: Element | undefined): readonly PathPart[] | null {
  const source = shape.getAttribute('path') ?? type?.getAttribute('path') ?? '';
  if (!source || source.replaceAll(COMMAND, '').trim()) return null;
  const guides = readGuides(shape, type);
  const parts: PathPart[] = [];
  let steps: [string, readonly Point[]][] = [];
  let [isFilled, isStroked] = [true, true];
  let at: Point = [0, 0];
  const draw = (letter: string, points: readonly Point[]) => {
    steps.push([letter, points]);
    at = points.at(-1) ?? at;
  };
  for (const [, command = '', text = ''] of `${source}e`.matchAll(COMMAND)) {
    const points = pointsIn(text, guides);
    const [letter, count] = DRAWN[command] ?? ['', 1];
    if (command === 'nf') isFilled = false;
    else if (command === 'ns') isStroked = false;
    else if (command === 'x') draw('Z', []);
    else if (command === 'e') {
      if (steps.length > 0) parts.push({ steps, isFilled, isStroked });
      steps = [];
      [isFilled, isStroked] = [true, true];
    } else if (letter) {
      for (let index = 0; index + count <= points.length; index += count) {
        const [x, y] = 'trv'.includes(command) ? at : [0, 0];
        draw(
          letter,
          points.slice(index, index + count).map((point) => [x + point[0], y + point[1]]),
        );
      }
    } else {
      for (const [index, [x, y]] of points.entries()) {
        const [dx, dy] = [QUARTER * (x - at[0]), QUARTER * (y - at[1])];
        // Quarters begin along the axis in the name of the command, and then alternate.
        const isAlongX = (command === 'qx') === (index % 2 === 0);
        const handles: readonly Point[] = isAlongX
          ? [
              [at[0] + dx, at[1]],
              [x, y - dy],
            ]
          : [
              [at[0], at[1] + dy],
              [x - dx, y],
            ];
        draw('C', [...handles, [x, y]]);
      }
    }
  }
  const all = parts.flatMap(({ steps }) => steps.flatMap(([, points]) => points.flat()));
  return all.length > 0 && all.every(Number.isFinite) ? parts : null;
}

/** Returns the points after a command. Zeros can be left out, as in `,21600`, and formulas need no comma. */
function pointsIn(text: string, guides: readonly number[]): readonly Point[] {
  const values: number[] = [];
  let isMissing = true;
  for (const [token] of text.matchAll(/@\d+|-?[\d.]+|,/g)) {
    if (token !== ',')
      values.push(token.startsWith('@') ? (guides[Number(token.slice(1))] ?? NaN) : Number(token));
    else if (isMissing) values.push(0);
    isMissing = token === ',';
  }
  if (isMissing && text.trim()) values.push(0);
  return values.flatMap((x, index): Point[] => (index % 2 ? [] : [[x, values[index + 1] ?? 0]]));
}

const FORMULAS: Readonly<Record<string, (a: number, b: number, c: number) => number>> = {
  val: (a) => a,
  sum: (a, b, c) => a + b - c,
  prod: (a, b, c) => (a * b) / c,
  mid: (a, b) => (a + b) / 2,
  abs: (a) => Math.abs(a),
  min: (a, b) => Math.min(a, b),
  max: (a, b) => Math.max(a, b),
  if: (a, b, c) => (a > 0 ? b : c),
  mod: (a, b, c) => Math.hypot(a, b, c),
  sqrt: (a) => Math.sqrt(a),
  cosatan2: (a, b, c) => a * Math.cos(Math.atan2(c, b)),
  sinatan2: (a, b, c) => a * Math.sin(Math.atan2(c, b)),
};

/** Returns the results of the formulas. Unknown ones give NaN. */
function readGuides(shape: Element, type: Element | undefined): readonly number[] {
  const adjustments = [type, shape].map((element) => element?.getAttribute('adj')?.split(',') ?? []);
  const [defaults = [], own = []] = adjustments;
  const [width, height] = sizeOf(shape, type);
  const guides: number[] = [];
  const numberFor = (name = '0') => {
    const index = Number(name.slice(1));
    if (name.startsWith('@')) return guides[index] ?? NaN;
    if (name.startsWith('#')) return Number(own[index] || defaults[index] || 0);
    return { width, height }[name] ?? Number(name);
  };
  const formulas = (shape.getAttribute('path') ? shape : type)?.querySelectorAll('formulas > f') ?? [];
  for (const formula of formulas) {
    const [name = '', a, b, c] = (formula.getAttribute('eqn') ?? '').trim().split(/\s+/);
    guides.push(FORMULAS[name]?.(numberFor(a), numberFor(b), numberFor(c)) ?? NaN);
  }
  return guides;
}
