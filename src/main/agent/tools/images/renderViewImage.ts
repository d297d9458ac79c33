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

export interface RenderedImage extends ShownImage {
  readonly dataUrl: string;
}

/** Maximum number of characters in Base64. Larger images are sent as JPEG. */
const MAX_PNG_SIZE = 6 * 1024 * 1024;
const JPEG_QUALITY = 88;
const CONVERSION_MS = 30_000;

/** Returns an image for the model: upright, and scaled so that its longer side doesn't exceed the limit. */
export async function renderViewImage(
  path: string,
  longestSide: number,
  { platform, runProcess }: Pick<ToolServices, 'platform' | 'runProcess'>,
  tool = 'view_image',
): Promise<RenderedImage> {
  const sharp = await loadSharp();
  const ext = extensionOf(path);
  const render = async (file: string) => {
    const image = sharp(await readFile(file), {
      failOn: 'truncated',
      limitInputPixels: MAX_PIXELS,
    })
      .timeout({ seconds: IMAGE_SECONDS })
      .autoOrient();
    return renderImage(image, longestSide, /^jpe?g$/.test(ext));
  };
  const image = await render(path).catch(() => null);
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
    return await render(converted).catch(() => {
      throw new ToolError('exec_failed', reason);
    });
  } finally {
    await rm(converted, { force: true });
  }
}

async function renderImage(image: Sharp, longestSide: number, isJpeg: boolean): Promise<RenderedImage> {
  const { width, height } = (await image.metadata()).autoOrient;
  const scale = Math.min(1, longestSide / Math.max(width, height));
  const shown = {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
  image.resize({ ...shown, fit: 'fill' });
  const about = { original: { width, height }, shown, scale: Number(scale.toFixed(4)) };
  if (!isJpeg) {
    const png = (await image.png().toBuffer()).toString('base64');
    if (png.length <= MAX_PNG_SIZE) {
      return { dataUrl: `data:image/png;base64,${png}`, format: 'png', ...about };
    }
  }
  // JPEG has no transparency, and drawings without a background are made for white paper.
  const jpeg = await image.flatten({ background: 'white' }).jpeg({ quality: JPEG_QUALITY }).toBuffer();
  return { dataUrl: `data:image/jpeg;base64,${jpeg.toString('base64')}`, format: 'jpeg', ...about };
}
