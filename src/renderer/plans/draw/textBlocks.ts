import type { PlanDrawable, PlanView } from '../planTypes';
import { type DrawingSurface, planToScreen } from './screen';

type TextBlock = Extract<PlanDrawable, { kind: 'text' }>;

const LINE_HEIGHT = 1.4;
/**
 * Text height in CSS pixels below which a block is not drawn. For a block with `minPx`, the limit is a third
 * of that value instead.
 */
const MIN_SIZE = 4;

const minSizeOf = ({ minPx }: TextBlock): number => (minPx === undefined ? MIN_SIZE : minPx / 3);

/** Returns the scale in CSS pixels per metre from which a block is drawn. */
export const minTextScale = (block: TextBlock): number =>
  minSizeOf(block) / Math.max(...block.lines.map(({ size }) => size));

/**
 * Returns the size of a block in CSS pixels, or null if it would be too small to read. `reach` is an upper
 * limit for how far the block extends from its position.
 */
export function measureTextBlock(block: TextBlock, { scale }: PlanView) {
  const { lines, minPx } = block;
  const unmagnified = lines.map(({ size }) => size * scale);
  const least = minSizeOf(block);
  if (!unmagnified.some((size) => size >= least)) return null;
  const magnified = minPx === undefined ? 1 : Math.max(1, minPx / Math.min(...unmagnified));
  const sizes = unmagnified.map((size) => size * magnified);
  const height = sizes.reduce((sum, size) => sum + size, 0) * LINE_HEIGHT;
  // Letters are hardly wider than high, and the block may be rotated.
  const reach = height + Math.max(...lines.map(({ text }, at) => text.length * (sizes[at] ?? 0))) * 1.2;
  return { sizes, height, reach };
}

/** Draws a block of text lines unless they would be too small to read. The context must use CSS pixels. */
export function drawTextBlock({ ctx, view, region }: DrawingSurface, block: TextBlock, colour: string): void {
  const measured = measureTextBlock(block, view);
  if (!measured) return;
  const { sizes, height, reach } = measured;
  const { lines, align } = block;
  const [x, y] = planToScreen(view, block.position);
  if (x + reach < region.x0 || x - reach > region.x1 || y + reach < region.y0 || y - reach > region.y1)
    return;

  ctx.save();
  ctx.translate(x, y);
  ctx.rotate(-block.angle);
  ctx.fillStyle = colour;
  ctx.textAlign = align;
  ctx.textBaseline = 'middle';
  const anchor = block.anchor ?? (align === 'center' ? 'middle' : 'top');
  let top = anchor === 'middle' ? -height / 2 : 0;
  lines.forEach(({ text, bold }, at) => {
    const size = sizes[at] ?? 0;
    ctx.font = `${bold ? '600 ' : ''}${size.toFixed(1)}px Arial, Helvetica, sans-serif`;
    ctx.fillText(text, 0, top + (size * LINE_HEIGHT) / 2);
    top += size * LINE_HEIGHT;
  });
  ctx.restore();
}
