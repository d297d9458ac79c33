import type { DrawingContext } from './screen';

const patterns = new Map<string, CanvasPattern | null>();

/**
 * A repeating pattern of 8 × 8 dots, as drawing programs keep them: 16 hexadecimal digits, a byte a row, the
 * highest bit at the left. Its dots are as large at every zoom. Null where no canvas can be had.
 */
export function bitPatternFill(
  ctx: DrawingContext,
  bits: string,
  colour: string,
  background: string | null,
  ratio: number,
): CanvasPattern | null {
  const key = `${bits} ${colour} ${background} ${ratio}`;
  let pattern = patterns.get(key);
  if (pattern === undefined) {
    const tile = drawTile(bits, colour, background, Math.max(1, Math.round(1.5 * ratio)));
    pattern = tile && ctx.createPattern(tile, 'repeat');
    patterns.set(key, pattern);
  }
  return pattern;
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
