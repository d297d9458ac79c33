import type { Rgb } from '../../../shared/cad/plan';
import type { PlanPaper } from '../planTypes';

export const LIGHT_PAPER: PlanPaper = { rgb: [1, 1, 1], dark: false };

/** Lightness that black gets on dark paper. */
const INK_LIGHTNESS = 0.9;
/** Minimum lightness of lines on dark paper. Darker thin lines would be invisible. */
const MIN_LINE_LIGHTNESS = 0.58;

export function cssColour(colour: Rgb, alpha = 1): string {
  // `|| 0` turns NaN into 0.
  const channels = colour.map((part) => Math.round(Math.min(1, Math.max(0, part || 0)) * 255)).join(',');
  return alpha >= 1 ? `rgb(${channels})` : `rgba(${channels},${alpha})`;
}

/** Parses `#rgb`, `#rrggbb`, `rgb(…)` and `rgba(…)`. Returns null for anything else. */
export function parseCssColour(text: string): Rgb | null {
  const hex = /^#(?:([\da-f])([\da-f])([\da-f])|([\da-f]{2})([\da-f]{2})([\da-f]{2}))$/i.exec(text.trim());
  if (hex) {
    const digits = hex.slice(1).filter(Boolean);
    const channel = (at: number) => Number.parseInt((digits[at] ?? '').padStart(2, digits[at]), 16) / 255;
    return [channel(0), channel(1), channel(2)];
  }
  const number = String.raw`(\d*\.?\d+)`;
  const parts = new RegExp(String.raw`^rgba?\(\s*${number}[\s,]+${number}[\s,]+${number}\b`, 'i').exec(
    text.trim(),
  );
  return parts && [Number(parts[1]) / 255, Number(parts[2]) / 255, Number(parts[3]) / 255];
}

/**
 * Returns the colour to use on this paper for one that was chosen for white paper. Dark paper inverts the
 * lightness and keeps the hue; light paper changes nothing.
 */
export function mapColourToPaper(colour: Rgb, paper: PlanPaper, isLine = false): Rgb {
  if (!paper.dark) return colour;
  const { hue, saturation, lightness, chroma } = toHsl(colour);
  if (!isLine && lightness > 0.97 && chroma < 0.06) return paper.rgb;

  const ground = toHsl(paper.rgb);
  const turned = INK_LIGHTNESS - lightness * (INK_LIGHTNESS - ground.lightness);
  if (isLine) return fromHsl(hue, saturation, Math.max(turned, MIN_LINE_LIGHTNESS));

  const mapped = fromHsl(hue, saturation, turned);
  // Greys take on the tint of the paper, because neutral grey would look brown beside it.
  const share = Math.min(1, Math.max(0, (0.12 - chroma) / 0.06));
  const room = 1 - Math.abs(2 * turned - 1);
  if (share === 0 || room === 0) return mapped;
  const grey = fromHsl(ground.hue, Math.min(1, ground.chroma / room), turned);
  const mix = (at: 0 | 1 | 2) => mapped[at] + (grey[at] - mapped[at]) * share;
  return [mix(0), mix(1), mix(2)];
}

/**
 * Adapts a colour that is already darkened by `shade`. On dark paper the shade is removed first and then
 * applied more strongly.
 */
export function shadedColour(colour: Rgb, shade: number, paper: PlanPaper): Rgb {
  if (!paper.dark) return colour;
  const lit = (part: number) => (shade > 0 ? Math.min(1, part / shade) : part);
  const [red, green, blue] = mapColourToPaper([lit(colour[0]), lit(colour[1]), lit(colour[2])], paper);
  const left = 1 - (1 - shade) * 1.55;
  return [red * left, green * left, blue * left];
}

interface PaperColours {
  fill(colour: Rgb, alpha?: number): string;
  shaded(colour: Rgb, shade: number, alpha?: number): string;
  line(colour: Rgb): string;
  rgb(colour: Rgb, isLine?: boolean): Rgb;
}

const caches = new WeakMap<PlanPaper, PaperColours>();

/** Returns the CSS colours for a paper, each computed only once. */
export function paperColourCache(paper: PlanPaper): PaperColours {
  const cached = caches.get(paper);
  if (cached) return cached;

  // Keyed by the colour array, which all lines of a pen share. Formatting a colour takes longer than drawing
  // a line.
  const texts = new Map<string, WeakMap<Rgb, string>>();
  const keep = (use: string, colour: Rgb, make: () => string) => {
    let ofUse = texts.get(use);
    if (!ofUse) {
      ofUse = new WeakMap();
      texts.set(use, ofUse);
    }
    let text = ofUse.get(colour);
    if (text === undefined) {
      text = make();
      ofUse.set(colour, text);
    }
    return text;
  };
  const colours: PaperColours = {
    fill: (colour, alpha = 1) =>
      keep(`fill ${alpha}`, colour, () => cssColour(mapColourToPaper(colour, paper), alpha)),
    shaded: (colour, shade, alpha = 1) =>
      keep(`shade ${shade} ${alpha}`, colour, () => cssColour(shadedColour(colour, shade, paper), alpha)),
    line: (colour) => keep('line', colour, () => cssColour(mapColourToPaper(colour, paper, true))),
    rgb: (colour, isLine) => mapColourToPaper(colour, paper, isLine),
  };
  caches.set(paper, colours);
  return colours;
}

function toHsl([red, green, blue]: Rgb) {
  const most = Math.max(red, green, blue);
  const chroma = most - Math.min(red, green, blue);
  const lightness = most - chroma / 2;
  const room = 1 - Math.abs(2 * lightness - 1);
  const saturation = room > 0 ? chroma / room : 0;
  let sixth = 0;
  if (chroma > 0) {
    if (most === red) sixth = (((green - blue) / chroma) % 6) + 6;
    else if (most === green) sixth = (blue - red) / chroma + 2;
    else sixth = (red - green) / chroma + 4;
  }
  return { hue: (sixth % 6) / 6, saturation, lightness, chroma };
}

function fromHsl(hue: number, saturation: number, lightness: number): Rgb {
  const reach = saturation * Math.min(lightness, 1 - lightness);
  const part = (offset: number) => {
    const at = (offset + hue * 12) % 12;
    return lightness - reach * Math.max(-1, Math.min(at - 3, 9 - at, 1));
  };
  return [part(0), part(8), part(4)];
}
