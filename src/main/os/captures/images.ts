import type { Picture } from '../../../shell/shell';
import { ToolError } from '../toolError';

const SAMPLED_PIXELS = 4000;
const FAINTEST_ALPHA = 8;
const ZOOM_MAX_WIDTH = 1600;

/** The system hands out a fully transparent picture of a window that it won't show. */
export function isBlankCapture({ width, height, pixels }: Picture): boolean {
  if (width < 1 || height < 1) return true;
  const step = Math.max(1, Math.floor(pixels.length / 4 / SAMPLED_PIXELS)) * 4;
  for (let alpha = 3; alpha < pixels.length; alpha += step) {
    if ((pixels[alpha] ?? 0) > FAINTEST_ALPHA) return false;
  }
  return true;
}

/** Brings a capture to the size of its window's frame times `scale`. */
export function scaleCapture(
  image: Picture,
  frameWidth: number,
  frameHeight: number,
  scale: number,
): Picture {
  return resize(
    image,
    Math.max(1, Math.round(frameWidth * scale)),
    Math.max(1, Math.round(frameHeight * scale)),
  );
}

/** Cuts out a rectangle given by two opposite corners in the coordinates of the window's frame. */
export function cropZoomCapture(
  image: Picture,
  frameWidth: number,
  frameHeight: number,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
): Picture {
  if (!(frameWidth > 0 && frameHeight > 0)) {
    throw new ToolError('exec_failed', 'zoom requires a known window frame');
  }
  const [left, width] = span(x1, x2, image.width / frameWidth, image.width);
  const [top, height] = span(y1, y2, image.height / frameHeight, image.height);
  const part = crop(image, left, top, width, height);
  if (isBlankCapture(part)) throw new ToolError('exec_failed', 'blank capture');
  if (width <= ZOOM_MAX_WIDTH) return part;
  return resize(part, ZOOM_MAX_WIDTH, Math.max(1, Math.round((height * ZOOM_MAX_WIDTH) / width)));
}

/** The earlier one of equals. */
export function largestWindow<Sized extends { readonly width: number; readonly height: number }>(
  windows: readonly Sized[],
): Sized | null {
  let largest: Sized | null = null;
  for (const window of windows) {
    if (!largest || window.width * window.height > largest.width * largest.height) largest = window;
  }
  return largest;
}

/** Start and length in pixels, at least one of them inside the image. */
function span(a: number, b: number, scale: number, size: number): readonly [start: number, length: number] {
  const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));
  const start = clamp(Math.round(Math.min(a, b) * scale), 0, Math.max(0, size - 1));
  return [start, clamp(Math.round(Math.max(a, b) * scale), start + 1, size) - start];
}

function crop(image: Picture, left: number, top: number, width: number, height: number): Picture {
  const pixels = new Uint8Array(width * height * 4);
  for (let y = 0; y < height; y += 1) {
    const start = ((top + y) * image.width + left) * 4;
    pixels.set(image.pixels.subarray(start, start + width * 4), y * width * 4);
  }
  return { width, height, pixels };
}

function resize(image: Picture, width: number, height: number): Picture {
  if (image.width === width && image.height === height) return image;
  const rows = sharesOf(image.height, height);
  const columns = sharesOf(image.width, width);
  const pixels = new Uint8Array(width * height * 4);
  const line = new Float32Array(image.width * 4);
  let next = 0;
  for (const row of rows) {
    line.fill(0);
    row.shares.forEach((share, index) => {
      const start = (row.first + index) * line.length;
      for (let at = 0; at < line.length; at += 1) {
        line[at] = (line[at] ?? 0) + (image.pixels[start + at] ?? 0) * share;
      }
    });
    for (const { first, shares } of columns) {
      for (let channel = 0; channel < 4; channel += 1) {
        let sum = 0;
        for (let index = 0; index < shares.length; index += 1) {
          sum += (line[(first + index) * 4 + channel] ?? 0) * (shares[index] ?? 0);
        }
        pixels[next] = Math.round(sum);
        next += 1;
      }
    }
  }
  return { width, height, pixels };
}

/**
 * Which old pixels each new one is made of. It averages all that it covers; where the image grows, it reaches
 * one old pixel wide and so blends between neighbours.
 */
function sharesOf(oldSize: number, newSize: number): { readonly first: number; readonly shares: number[] }[] {
  const step = oldSize / newSize;
  const reach = Math.max(1, step);
  return Array.from({ length: newSize }, (_, index) => {
    const middle = (index + 0.5) * step;
    const from = Math.max(0, middle - reach / 2);
    const to = Math.min(oldSize, middle + reach / 2);
    const first = Math.floor(from);
    const shares = Array.from({ length: Math.ceil(to) - first }, (_, at) => {
      const pixel = first + at;
      return (Math.min(to, pixel + 1) - Math.max(from, pixel)) / (to - from);
    });
    return { first, shares };
  });
}
