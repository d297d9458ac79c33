import { IMAGE_SECONDS, loadSharp } from './loadSharp';
import { MAX_PIXELS } from './reducedImage';

/**
 * Returns an image for other people. Cameras write into a picture where it was taken, when, and the number of the
 * camera. The library leaves all of that out, and the pixels are turned and coloured as they are shown.
 */
export async function imageWithoutMetadata(path: string): Promise<Uint8Array> {
  const sharp = await loadSharp();
  return (
    sharp(path, { animated: true, failOn: 'none', limitInputPixels: MAX_PIXELS })
      .timeout({ seconds: IMAGE_SECONDS })
      .autoOrient()
      // Without `force`, the image keeps its format.
      .jpeg({ quality: 95, force: false })
      .webp({ quality: 95, force: false })
      .toBuffer()
      .catch((cause: unknown) => {
        throw new Error('This image is damaged or not in a supported format.', { cause });
      })
  );
}
