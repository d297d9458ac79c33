/** An A0 sheet that was scanned at 600 dpi has half as many. It is read in strips, so memory is no concern. */
export const MOST_PIXELS = 1_200_000_000;
/** Browsers draw pictures of this size without trouble; of an A0 sheet it shows the smallest letters. */
const LONGEST_SIDE = 10_000;

/** A picture that is too large for a page, made smaller. */
export async function reducedImage(path: string): Promise<Uint8Array> {
  // Loaded with the first picture: it would hold up the start.
  const { default: sharp } = await import('sharp');
  return (
    sharp(path, { failOn: 'truncated', limitInputPixels: MOST_PIXELS })
      .autoOrient()
      .resize({ width: LONGEST_SIDE, height: LONGEST_SIDE, fit: 'inside', withoutEnlargement: true })
      // JPEG has no transparency, and a drawing without a background is meant for white paper.
      .flatten({ background: 'white' })
      .jpeg({ quality: 90 })
      .toBuffer()
  );
}
