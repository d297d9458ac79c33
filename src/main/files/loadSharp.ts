/** Time in seconds after which reading an image from a file fails. Until then, it occupies a thread. */
export const IMAGE_SECONDS = 60;

/**
 * Loads the image library with the first image, because loading it at startup would delay the start. Images are
 * recognised by their content, so a file called `photo.png` may be an SVG whose filters take hours. Four of them
 * would occupy all threads on which Node reads files. Therefore, SVG is blocked for all callers.
 */
export async function loadSharp() {
  const { default: sharp } = await import('sharp');
  sharp.block({ operation: ['VipsForeignLoadSvg'] });
  // The cache keeps files open. On Windows, users couldn't move or delete them.
  sharp.cache(false);
  return sharp;
}
