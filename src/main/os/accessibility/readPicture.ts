import { readFile } from 'node:fs/promises';
import { PNG } from 'pngjs';
import type { Picture } from '../../../shell/shell';

export async function readPicture(pngFile: string): Promise<Picture> {
  const file = await readFile(pngFile);
  const { width, height, data } = await new Promise<PNG>((resolve, reject) => {
    new PNG().parse(file, (error, png) => (error ? reject(error) : resolve(png)));
  });
  // The file has red, green, blue and a plain alpha.
  for (let at = 0; at < data.length; at += 4) {
    const red = data[at] ?? 0;
    const share = (data[at + 3] ?? 0) / 255;
    data[at] = Math.round((data[at + 2] ?? 0) * share);
    data[at + 1] = Math.round((data[at + 1] ?? 0) * share);
    data[at + 2] = Math.round(red * share);
  }
  return { width, height, pixels: data };
}
