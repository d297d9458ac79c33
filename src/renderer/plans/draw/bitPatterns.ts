import type { ScreenPoint } from '../planTypes';
import type { DrawingContext } from './screen';

interface BitPattern {
  readonly fill: CanvasPattern | null;
  /** Null until it is first used. */
  origin: ScreenPoint | null;
}

const patterns = new Map<string, BitPattern>();
const CORNER: ScreenPoint = { x: 0, y: 0 };

/**
 * A repeating pattern of 8 × 8 dots, as drawing programs keep them: 16 hexadecimal digits, a byte a row, the
 * highest bit at the left. Its dots are as large at every zoom, and counted from the origin on the canvas. Null
 * where no canvas can be had.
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
  // Only when it has to move, which takes its time. There is one pattern for all canvases.
  if (fill && (pattern.origin?.x !== origin.x || pattern.origin.y !== origin.y)) {
    // The tile is drawn in device pixels, and would else come out twice as coarse on a finer screen.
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
