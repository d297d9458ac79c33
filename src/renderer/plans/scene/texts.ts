import type { PlanPoint } from '../../../shared/cad/plan';
import type { PlanDrawable } from '../planTypes';

type TextDrawable = Extract<PlanDrawable, { kind: 'text' }>;
type TextAlign = TextDrawable['align'];
type TextAnchor = NonNullable<TextDrawable['anchor']>;

/**
 * Width of a character, relative to the text size. It is only an estimate, used for the area in which a text
 * can be selected.
 */
const CHARACTER_WIDTH = 0.6;
export const LINE_HEIGHT = 1.4;

export function splitLines(text: string): string[] {
  return text.split(/\r\n|\r|\n/);
}

/** Returns the four corners of a block of text. */
export function textBlockCorners(
  position: PlanPoint,
  lines: readonly string[],
  size: number,
  align: TextAlign,
  anchor: TextAnchor,
  angle: number,
): PlanPoint[] {
  const width = Math.max(1, ...lines.map(({ length }) => length)) * size * CHARACTER_WIDTH;
  const height = lines.length * size * LINE_HEIGHT;
  const left = { left: 0, center: -width / 2, right: -width }[align];
  const bottom = anchor === 'top' ? -height : -height / 2;
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  const corner = (x: number, y: number) => ({
    x: position.x + x * cos - y * sin,
    y: position.y + x * sin + y * cos,
  });
  return [
    corner(left, bottom),
    corner(left + width, bottom),
    corner(left + width, bottom + height),
    corner(left, bottom + height),
  ];
}

export function textBlockBox(drawable: TextDrawable): PlanPoint[] {
  const { position, lines, align, anchor = align === 'center' ? 'middle' : 'top', angle } = drawable;
  const texts = lines.map(({ text }) => text);
  return textBlockCorners(
    position,
    texts,
    Math.max(0, ...lines.map(({ size }) => size)),
    align,
    anchor,
    angle,
  );
}

/** Wraps text to the width of a text box on paper. */
export function wrapText(text: string, sizeMm: number, widthMm?: number): string[] {
  const lines = splitLines(text);
  if (widthMm === undefined || widthMm <= sizeMm) return lines;
  const limit = Math.max(1, Math.floor(widthMm / (sizeMm * CHARACTER_WIDTH)));
  return lines.flatMap((line) => {
    if (line.length <= limit) return [line];
    const wrapped: string[] = [];
    for (const word of line.trim().split(/\s+/)) {
      const last = wrapped.at(-1);
      if (last !== undefined && last.length + 1 + word.length <= limit) {
        wrapped[wrapped.length - 1] = `${last} ${word}`;
      } else wrapped.push(word);
    }
    return wrapped;
  });
}

/**
 * Parses an anchor name such as "BottomLeft". Texts anchored at the bottom are also positioned by their top;
 * `bottom` tells the caller to move them up.
 */
export function textAnchorOf(name: string): { align: TextAlign; anchor: TextAnchor; bottom: boolean } {
  const align = name.includes('Left') ? 'left' : name.includes('Right') ? 'right' : 'center';
  const bottom = name.startsWith('Bottom');
  return { align, anchor: bottom || name.startsWith('Top') ? 'top' : 'middle', bottom };
}
