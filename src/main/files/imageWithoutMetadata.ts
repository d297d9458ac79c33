import { IMAGE_SECONDS, loadSharp } from './loadSharp';
import { MAX_PIXELS } from './reducedImage';

/**
 * Returns an image without the data that cameras add, such as the place, the time and the camera's number. The library
 * leaves that out by default. The pixels are rotated and coloured as they are shown.
 */
export async function imageWithoutMetadata(path: string): Promise<Uint8Array> {
  const sharp = await loadSharp();
  return (
    sharp(path, { animated: true, failOn: 'none', limitInputPixels: MAX_PIXELS })
      .timeout({ seconds: IMAGE_SECONDS })
      .autoOrient()
      // `force: false` keeps the format of the image. The options apply only to that format.
      .jpeg({ quality: 95, force: false })
      .webp({ quality: 95, force: false })
      .toBuffer()
      .catch((cause: unknown) => {
        throw new Error('This image is damaged or not in a supported format.', { cause });
      })
  );
}
