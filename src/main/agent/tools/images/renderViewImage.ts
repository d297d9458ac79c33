import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Sharp } from 'sharp';
import type { ShownImage } from '../../../../shared/records/fileTools';
import { IMAGE_SECONDS, loadSharp } from '../../../files/loadSharp';
import { extensionOf } from '../../../files/paths';
import { MAX_PIXELS } from '../../../files/reducedImage';
import { ToolError } from '../../../os/toolError';
import type { ToolServices } from '../tool';

/** A rectangle in pixels of the upright image. */
export interface ImageRegion {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface ImagePart {
  /** Number of the page, starting at 1. */
  readonly page?: number;
  readonly region?: ImageRegion | undefined;
}

export interface RenderedImage extends ShownImage {
  readonly dataUrl: string;
  /** Number of pages of a scan, or of frames of an animation. */
  readonly pages: number;
  /** The visible part of the requested region. */
  readonly region?: ImageRegion;
}

/** Maximum number of characters in Base64. Larger images are sent as JPEG. */
const MAX_PNG_SIZE = 6 * 1024 * 1024;
const JPEG_QUALITY = 88;
const CONVERSION_MS = 30_000;

/** Returns an image or a part of it for the model: upright, on white paper, and scaled so that its longer side doesn't exceed the limit. */
export async function renderViewImage(
  path: string,
  longestSide: number,
  { platform, runProcess }: Pick<ToolServices, 'platform' | 'runProcess'>,
  tool = 'view_image',
  { page = 1, region }: ImagePart = {},
): Promise<RenderedImage> {
  const sharp = await loadSharp();
  const ext = extensionOf(path);
  const render = async (file: string) => {
    const content = await readFile(file);
    const open = (index: number) =>
      sharp(content, { failOn: 'truncated', limitInputPixels: MAX_PIXELS, page: index })
        .timeout({ seconds: IMAGE_SECONDS })
        .autoOrient();
    const { pages = 1 } = await open(0).metadata();
    if (page > pages) {
      const count = pages === 1 ? '1 page' : `${pages} pages`;
      throw new ToolError('exec_failed', `${tool}: there is no page ${page}, the file has ${count}: ${path}`);
    }
    const image = await renderImage(open(page - 1), longestSide, /^jpe?g$/.test(ext), region);
    if (image) return { ...image, pages };
    throw new ToolError('exec_failed', `${tool}: the region lies outside of the image: ${path}`);
  };
  const image = await render(path).catch((error) => {
    if (error instanceof ToolError) throw error;
    return null;
  });
  if (image) return image;
  if (platform !== 'darwin') {
    const supported = `PNG and JPEG are supported on ${platform}`;
    throw new ToolError('exec_failed', `${tool}: could not decode this ${ext} file (${supported}): ${path}`);
  }

  const converted = join(tmpdir(), `dolva-view-image-${randomUUID()}.png`);
  try {
    const { exit_code, stderr } = await runProcess({
      file: '/usr/bin/sips',
      args: ['-s', 'format', 'png', path, '--out', converted],
      timeoutMs: CONVERSION_MS,
    });
    const complaint = stderr.trim().slice(0, 200);
    const reason = `${tool}: could not decode image: ${path}${complaint && ` (${complaint})`}`;
    if (exit_code !== 0) throw new ToolError('exec_failed', reason);
    return await render(converted).catch((error) => {
      throw error instanceof ToolError ? error : new ToolError('exec_failed', reason);
    });
  } finally {
    await rm(converted, { force: true });
  }
}

/** Returns null if the region lies outside of the image. */
async function renderImage(
  image: Sharp,
  longestSide: number,
  isJpeg: boolean,
  wanted: ImageRegion | undefined,
): Promise<Omit<RenderedImage, 'pages'> | null> {
  const { width, height } = (await image.metadata()).autoOrient;
  const region = wanted && regionWithin(wanted, width, height);
  if (region === null) return null;
  const part = region ?? { width, height };
  const scale = Math.min(1, longestSide / Math.max(part.width, part.height));
  const shown = {
    width: Math.max(1, Math.round(part.width * scale)),
    height: Math.max(1, Math.round(part.height * scale)),
  };
  if (region) image.extract({ left: region.x, top: region.y, width: region.width, height: region.height });
  // Some language models ignore transparency, and drawings without a background are made for white paper.
  image.resize({ ...shown, fit: 'fill' }).flatten({ background: 'white' });
  const about = {
    original: { width, height },
    ...(region && { region }),
    shown,
    scale: Number(scale.toFixed(4)),
  };
  if (!isJpeg) {
    const png = (await image.png().toBuffer()).toString('base64');
    if (png.length <= MAX_PNG_SIZE) {
      return { dataUrl: `data:image/png;base64,${png}`, format: 'png', ...about };
    }
  }
  const jpeg = await image.jpeg({ quality: JPEG_QUALITY }).toBuffer();
  return { dataUrl: `data:image/jpeg;base64,${jpeg.toString('base64')}`, format: 'jpeg', ...about };
}

/** Returns the part of a region that lies within an image, in whole pixels, or null if there is none. */
function regionWithin(region: ImageRegion, width: number, height: number): ImageRegion | null {
  const left = Math.max(0, Math.floor(region.x));
  const top = Math.max(0, Math.floor(region.y));
  const right = Math.min(width, Math.ceil(region.x + region.width));
  const bottom = Math.min(height, Math.ceil(region.y + region.height));
  if (right <= left || bottom <= top) return null;
  return { x: left, y: top, width: right - left, height: bottom - top };
}
