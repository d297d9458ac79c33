import { IMAGE_SECONDS, loadSharp } from './loadSharp';

/**
 * Maximum number of pixels in an image. An A0 sheet scanned at 600 dpi has half as many. Images are read in
 * strips, so they don't need much memory.
 */
export const MAX_PIXELS = 1_200_000_000;
/**
 * Maximum length of the longer side in pixels. Browsers can display images of this size, and the smallest
 * letters of an A0 sheet remain legible.
 */
const MAX_SIDE = 10_000;

/** Returns a smaller version of an image that is too large for a page. */
export async function reducedImage(path: string): Promise<Uint8Array> {
  const sharp = await loadSharp();
  return (
    sharp(path, { failOn: 'truncated', limitInputPixels: MAX_PIXELS })
      .timeout({ seconds: IMAGE_SECONDS })
      .autoOrient()
      .resize({ width: MAX_SIDE, height: MAX_SIDE, fit: 'inside', withoutEnlargement: true })
      // JPEG has no transparency, and drawings without a background are made for white paper.
      .flatten({ background: 'white' })
      .jpeg({ quality: 90 })
      .toBuffer()
  );
}
