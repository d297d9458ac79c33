import type { Picture } from '../../../shell/shell';

export async function readPicture(pngFile: string): Promise<Picture> {
  // Only loaded for the first picture.
  const { default: sharp } = await import('sharp');
  const { data, info } = await sharp(pngFile)
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  // The file has red, green, blue and a plain alpha.
  for (let at = 0; at < data.length; at += 4) {
    const red = data[at] ?? 0;
    const share = (data[at + 3] ?? 0) / 255;
    data[at] = Math.round((data[at + 2] ?? 0) * share);
    data[at + 1] = Math.round((data[at + 1] ?? 0) * share);
    data[at + 2] = Math.round(red * share);
  }
  return { width: info.width, height: info.height, pixels: data };
}
