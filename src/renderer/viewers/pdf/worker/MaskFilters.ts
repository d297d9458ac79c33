type AlphaOf = (red: number, green: number, blue: number, alpha: number) => number;

/** Table that maps each brightness or opacity from 0 to 255 to another value. Some files contain one. */
type Transfer = ArrayLike<number> | null | undefined;

const masks = new Map<string, AlphaOf>();

function register(alphaOf: AlphaOf): string {
  const name = `mask-${masks.size}`;
  masks.set(name, alphaOf);
  return name;
}

/**
 * Replaces the SVG filters with which the PDF library draws soft masks such as shadows. Workers can't use SVG
 * filters, so each filter is only a name for the function that computes the mask.
 */
export class MaskFilters {
  addFilter = () => 'none';
  addHCMFilter = () => 'none';
  addHighlightHCMFilter = () => 'none';
  addAlphaFilter = (map: Transfer) => register((_red, _green, _blue, alpha) => map?.[alpha] ?? alpha);
  addLuminosityFilter = (map: Transfer) =>
    register((red, green, blue) => {
      const brightness = Math.round(0.3 * red + 0.59 * green + 0.11 * blue);
      return map?.[brightness] ?? brightness;
    });
  destroy() {}
}

const { prototype } = OffscreenCanvasRenderingContext2D;
const drawImage = prototype.drawImage as (...args: unknown[]) => void;
const filter = Object.getOwnPropertyDescriptor(prototype, 'filter');
const wanted = new WeakMap<object, AlphaOf>();

Object.defineProperty(prototype, 'filter', {
  ...filter,
  set(this: OffscreenCanvasRenderingContext2D, value: string) {
    const mask = masks.get(value);
    if (mask) wanted.set(this, mask);
    else filter?.set?.call(this, value);
  },
});

Object.defineProperty(prototype, 'drawImage', {
  value(this: OffscreenCanvasRenderingContext2D, image: OffscreenCanvas, ...place: number[]) {
    const mask = wanted.get(this);
    wanted.delete(this);
    drawImage.call(this, mask ? masked(image, mask) : image, ...place);
  },
});

function masked(image: OffscreenCanvas, alphaOf: AlphaOf): OffscreenCanvas {
  const { width, height } = image;
  const result = new OffscreenCanvas(width, height);
  const context = result.getContext('2d');
  const pixels = image.getContext('2d')?.getImageData(0, 0, width, height);
  if (!context || !pixels) return image;
  const { data } = pixels;
  for (let at = 0; at < data.length; at += 4) {
    data[at + 3] = alphaOf(data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0, data[at + 3] ?? 0);
  }
  context.putImageData(pixels, 0, 0);
  return result;
}
