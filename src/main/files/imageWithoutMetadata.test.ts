import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { imageWithoutMetadata } from './imageWithoutMetadata';

const CAMERA = 'Camera 4711';
const XMP = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><r:RDF xmlns:r="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><r:Description r:about="${CAMERA}"/></r:RDF></x:xmpmeta>`;

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-images-'));
});
afterEach(() => rmSync(folder, { recursive: true, maxRetries: 10 }));

function clean(content: Uint8Array): Promise<Uint8Array> {
  const path = join(folder, 'photo');
  writeFileSync(path, content);
  return imageWithoutMetadata(path);
}

/** Returns an image whose left half is red and whose right half is blue, with the data that cameras add. */
function photo() {
  const pixels = Buffer.from(
    Array.from({ length: 32 * 16 }, (_, at) => (at % 32 < 16 ? [200, 60, 40] : [40, 60, 200])).flat(),
  );
  return sharp(pixels, { raw: { width: 32, height: 16, channels: 3 } })
    .withMetadata({ orientation: 6 })
    .withIccProfile('p3')
    .withExifMerge({ IFD0: { Model: CAMERA }, IFD3: { GPSLatitude: '52/1 31/1 12/1' } })
    .withXmp(XMP);
}

test.each(['jpeg', 'png', 'webp'] as const)('a %s loses its origin and looks the same', async (format) => {
  const file = await photo().toFormat(format).toBuffer();
  expect(file.includes(CAMERA)).toBe(true);
  // Cameras append a second picture with data of its own.
  const cleaned = await clean(Buffer.concat([file, Buffer.from(CAMERA)]));
  expect(Buffer.from(cleaned).includes(CAMERA)).toBe(false);
  const about = await sharp(cleaned).metadata();
  expect([about.format, about.width, about.height]).toEqual([format, 16, 32]);
  expect([about.exif, about.xmp, about.orientation]).toEqual([undefined, undefined, undefined]);
  // Without a colour profile, the stored colours are those that are shown.
  const { data, info } = await sharp(cleaned).raw().toBuffer({ resolveWithObject: true });
  const colourAt = (y: number) => [...data.subarray((y * 16 + 8) * info.channels).subarray(0, 3)];
  for (const [y, colour] of [
    [4, [200, 60, 40]],
    [28, [40, 60, 200]],
  ] as const) {
    const misses = colourAt(y).map((value, at) => Math.abs(value - (colour[at] ?? 0)));
    expect(Math.max(...misses)).toBeLessThan(8);
  }
});

test.each(['webp', 'gif'] as const)('an animated %s still moves', async (format) => {
  const frames = Buffer.from(Array.from({ length: 8 * 16 * 3 }, (_, at) => (at < 8 * 8 * 3 ? 0 : 255)));
  const raw = { width: 8, height: 16, channels: 3, pageHeight: 8 } as const;
  const film = await sharp(frames, { raw })
    .toFormat(format, { delay: [100, 200] })
    .toBuffer();
  expect(await sharp(await clean(film)).metadata()).toMatchObject({ format, pages: 2, delay: [100, 200] });
});

test('a cut image is kept as far as it goes, and what can’t be read is refused', async () => {
  const file = await photo().jpeg().toBuffer();
  const cleaned = await clean(file.subarray(0, -8));
  expect(Buffer.from(cleaned).includes(CAMERA)).toBe(false);
  expect(await sharp(cleaned).metadata()).toMatchObject({ width: 16, height: 32 });
  await expect(clean(Buffer.from(CAMERA))).rejects.toThrow('damaged or not in a supported format');
});
