import sharp, { type Sharp } from 'sharp';
import { expect, test } from 'vitest';
import { withoutMetadata } from './withoutMetadata';

const PLACE = '52/1 31/1 12/1';
const CAMERA = 'Camera 4711';
const XMP = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><r:RDF xmlns:r="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><r:Description r:about="${CAMERA}"/></r:RDF></x:xmpmeta>`;

/** Returns a picture that is turned, has a colour profile, and says where and with which camera it was taken. */
function photo(orientation: number): Sharp {
  const pixels = Buffer.from(Array.from({ length: 24 * 16 * 3 }, (_, at) => (at * 7) % 256));
  return sharp(pixels, { raw: { width: 24, height: 16, channels: 3 } })
    .withMetadata({ orientation, icc: 'p3' })
    .withExifMerge({ IFD0: { Model: CAMERA }, IFD3: { GPSLatitude: PLACE } })
    .withXmp(XMP);
}

/** Returns the picture as a browser shows it: turned, and with its colours. */
async function shown(file: Uint8Array) {
  const { icc, pages, delay } = await sharp(file).metadata();
  return { icc, pages, delay, pixels: await sharp(file, { pages: -1 }).autoOrient().raw().toBuffer() };
}

test.each([
  ['jpeg', 6],
  ['jpeg', 1],
  ['png', 6],
  ['webp', 6],
  ['webp', 1],
] as const)(
  'a %s with the orientation %i loses its origin and looks the same',
  async (format, orientation) => {
    const file = await photo(orientation).toFormat(format).toBuffer();
    // Cameras append a second picture with data of its own.
    const clean = withoutMetadata(Buffer.concat([file, Buffer.from(CAMERA)]));
    expect(file.includes(CAMERA)).toBe(true);
    expect(Buffer.from(clean).includes(CAMERA)).toBe(false);
    const { exif, xmp, orientation: kept = 1 } = await sharp(clean).metadata();
    expect({ size: (exif?.length ?? 0) < 40, xmp, kept }).toEqual({
      size: true,
      xmp: undefined,
      kept: orientation,
    });
    expect(await shown(clean)).toEqual(await shown(file));
  },
);

test('an animation still moves, and a cut picture is kept as far as it goes', async () => {
  const frames = Buffer.from(Array.from({ length: 8 * 16 * 3 }, (_, at) => (at * 5) % 256));
  const raw = { width: 8, height: 16, channels: 3, pageHeight: 8 } as const;
  const film = await sharp(frames, { raw })
    .withXmp(XMP)
    .webp({ delay: [100, 200], lossless: true })
    .toBuffer();
  expect(await shown(withoutMetadata(film))).toEqual(await shown(film));
  const cut = (await photo(1).jpeg().toBuffer()).subarray(0, -40);
  const clean = withoutMetadata(cut);
  expect(Buffer.from(clean).includes(CAMERA)).toBe(false);
  expect(await sharp(clean, { failOn: 'none' }).raw().toBuffer()).toEqual(
    await sharp(cut, { failOn: 'none' }).raw().toBuffer(),
  );
});
