import type { ScreenPoint } from '../planTypes';
import type { DrawingContext } from './screen';

interface BitPattern {
  readonly fill: CanvasPattern | null;
  /** The origin last set on the pattern, or null before its first use. */
  origin: ScreenPoint | null;
}

const patterns = new Map<string, BitPattern>();
const CORNER: ScreenPoint = { x: 0, y: 0 };

/**
 * Returns a repeating pattern of 8 × 8 dots, given as CAD programs store it: 16 hexadecimal digits, one byte
 * per row, with the highest bit at the left. Dots have the same size at every zoom level and are aligned to
 * `origin` on the canvas. Returns null if no canvas is available.
 */
export function bitPatternFill(
  ctx: DrawingContext,
  bits: string,
  colour: string,
  background: string | null,
  ratio: number,
  origin = CORNER,
): CanvasPattern | null {
  const key = `${bits} ${colour} ${background} ${ratio}`;
  let pattern = patterns.get(key);
  if (!pattern) {
    const tile = drawTile(bits, colour, background, Math.max(1, Math.round(1.5 * ratio)));
    pattern = { fill: tile && ctx.createPattern(tile, 'repeat'), origin: null };
    patterns.set(key, pattern);
  }
  const { fill } = pattern;
  // Setting the transform is slow, so it is set only after a change. All canvases share the pattern.
  if (fill && (pattern.origin?.x !== origin.x || pattern.origin.y !== origin.y)) {
    // The tile is drawn in device pixels. Without this scale, dots would be twice as large on a
    // high-resolution screen.
    fill.setTransform({ a: 1 / ratio, d: 1 / ratio, e: origin.x, f: origin.y });
    pattern.origin = origin;
  }
  return fill;
}

function drawTile(bits: string, colour: string, background: string | null, dot: number) {
  const tile = new OffscreenCanvas(8 * dot, 8 * dot);
  const ctx = tile.getContext('2d');
  if (!ctx) return null;
  if (background) {
    ctx.fillStyle = background;
    ctx.fillRect(0, 0, tile.width, tile.height);
  }
  ctx.fillStyle = colour;
  for (let row = 0; row < 8; row++) {
    const byte = Number.parseInt(bits.slice(row * 2, row * 2 + 2), 16);
    for (let column = 0; column < 8; column++) {
      if (byte & (0x80 >> column)) ctx.fillRect(column * dot, row * dot, dot, dot);
    }
  }
  return tile;
}
