import type { Sharp } from 'sharp';
import type { Picture } from '../../../shell/shell';
import { loadSharp } from '../../files/loadSharp';
import { ToolError } from '../toolError';

const SAMPLED_PIXELS = 4000;
const MIN_ALPHA = 8;
const ZOOM_MAX_WIDTH = 1600;

async function edit({ width, height, pixels }: Picture): Promise<Sharp> {
  const sharp = await loadSharp();
  return sharp(pixels, { raw: { width, height, channels: 4 } });
}

async function pixelsOf(image: Sharp): Promise<Picture> {
  const { data, info } = await image.raw().toBuffer({ resolveWithObject: true });
  return { width: info.width, height: info.height, pixels: data };
}

export async function readPicture(file: string): Promise<Picture> {
  const sharp = await loadSharp();
  return pixelsOf(sharp(file).toColourspace('srgb').ensureAlpha());
}

/** Returns the image as a PNG file in Base64. */
export async function encodePng(picture: Picture): Promise<string> {
  const file = await (await edit(picture)).png().toBuffer();
  return file.toString('base64');
}

/**
 * Whether an image is fully transparent. The system returns such images of windows that may not be captured.
 */
export function isBlankCapture({ width, height, pixels }: Picture): boolean {
  if (width < 1 || height < 1) return true;
  const step = Math.max(1, Math.floor(pixels.length / 4 / SAMPLED_PIXELS)) * 4;
  for (let alpha = 3; alpha < pixels.length; alpha += step) {
    if ((pixels[alpha] ?? 0) > MIN_ALPHA) return false;
  }
  return true;
}

/** Scales a capture to the size of its window's frame, multiplied by `scale`. */
export async function scaleCapture(
  image: Picture,
  frameWidth: number,
  frameHeight: number,
  scale: number,
): Promise<Picture> {
  return resize(
    image,
    Math.max(1, Math.round(frameWidth * scale)),
    Math.max(1, Math.round(frameHeight * scale)),
  );
}

/** Crops a rectangle, given by two opposite corners in the coordinates of the window's frame. */
export async function cropZoomCapture(
  image: Picture,
  frameWidth: number,
  frameHeight: number,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
): Promise<Picture> {
  if (!(frameWidth > 0 && frameHeight > 0)) {
    throw new ToolError('exec_failed', 'zoom requires a known window frame');
  }
  const [left, width] = span(x1, x2, image.width / frameWidth, image.width);
  const [top, height] = span(y1, y2, image.height / frameHeight, image.height);
  const part = await pixelsOf((await edit(image)).extract({ left, top, width, height }));
  if (isBlankCapture(part)) throw new ToolError('exec_failed', 'blank capture');
  if (width <= ZOOM_MAX_WIDTH) return part;
  return resize(part, ZOOM_MAX_WIDTH, Math.max(1, Math.round((height * ZOOM_MAX_WIDTH) / width)));
}

/** Returns the largest window, or the first of several equally large ones. */
export function largestWindow<Sized extends { readonly width: number; readonly height: number }>(
  windows: readonly Sized[],
): Sized | null {
  let largest: Sized | null = null;
  for (const window of windows) {
    if (!largest || window.width * window.height > largest.width * largest.height) largest = window;
  }
  return largest;
}

/** Returns start and length in pixels. At least one pixel is inside the image. */
function span(a: number, b: number, scale: number, size: number): readonly [start: number, length: number] {
  const clamp = (value: number, min: number, max: number) => Math.max(min, Math.min(max, value));
  const start = clamp(Math.round(Math.min(a, b) * scale), 0, Math.max(0, size - 1));
  return [start, clamp(Math.round(Math.max(a, b) * scale), start + 1, size) - start];
}

async function resize(image: Picture, width: number, height: number): Promise<Picture> {
  if (image.width === width && image.height === height) return image;
  return pixelsOf((await edit(image)).resize({ width, height, fit: 'fill' }));
}
