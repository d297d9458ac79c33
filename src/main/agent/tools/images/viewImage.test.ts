import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { crc32, deflateSync } from 'node:zlib';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { RunProcess } from '../../../os/process';
import { openAgent } from '../../testing/openAgent';
import { plainPaths } from '../../testing/plainPaths';

const sheet = (width: number, height: number, channels: 3 | 4 = 3) =>
  sharp({ create: { width, height, channels, background: { r: 200, g: 40, b: 40, alpha: 0 } } });

function open(platform: NodeJS.Platform = 'linux', runProcess?: RunProcess) {
  const { call, home } = openAgent(runProcess && { runProcess }, platform);
  const view = async (file: string, args = {}, name = 'view_image') => {
    const answer = await call('function', { name, arguments: { path: file, ...args } });
    if (!answer.ok) return { failure: plainPaths(answer.error.message, home, '~'), picture: undefined };
    const { output, images } = answer.result as { output: Record<string, unknown>; images: [string] };
    const [type, content = ''] = images[0].split(';base64,');
    return { ...output, type, picture: sharp(Buffer.from(content, 'base64')) };
  };
  return { view, path: (name: string) => join(home, name) };
}

test('scales an image for the model and explains its coordinates', async () => {
  const { view, path } = open();
  await sheet(4000, 300).toFile(path('plan.png'));
  const seen = await view('plan.png');
  expect(seen).toMatchObject({
    path: path('plan.png'),
    type: 'data:image/png',
    format: 'png',
    scale: 0.392,
    original: { width: 4000, height: 300 },
    shown: { width: 1568, height: 118 },
    note: expect.stringContaining(
      'A point read on this image at (px, py) is (px/0.392, py/0.392) in the file.',
    ),
  });
  expect(await seen.picture?.metadata()).toMatchObject({ width: 1568, height: 118 });
  expect(await view('plan.png', { max_width: 9999 })).toMatchObject({ shown: { width: 2048 } });
  expect(await view('plan.png', { max_width: 10 })).toMatchObject({ shown: { width: 256 } });

  await sheet(1000, 80).toFile(path('small.tiff'));
  expect(await view('small.tiff')).toMatchObject({ scale: 1, note: "Shown at the file's own size." });
  expect(await view('plan.png', {}, 'read_file')).toMatchObject({
    note: 'Image file read through read_file. Call view_image for image files.',
  });
});

test('a drawing without a background is shown on white paper', async () => {
  const { view, path } = open();
  await sheet(20, 20, 4).toFile(path('lines.png'));
  const { picture } = await view('lines.png');
  expect((await picture?.raw().toBuffer())?.subarray(0, 3)).toEqual(Buffer.from([255, 255, 255]));
});

test('shows each page of a scan, and says how many there are', async () => {
  const { view, path } = open();
  const pages = ['red', 'lime', 'blue'].map((background) =>
    sharp({ create: { width: 8, height: 8, channels: 3, background } })
      .png()
      .toBuffer(),
  );
  await sharp(await Promise.all(pages), { join: { animated: true } })
    .tiff({ compression: 'lzw' })
    .toFile(path('scan.tif'));
  expect(await view('scan.tif')).toMatchObject({ note: expect.stringContaining('This is page 1 of 3.') });
  const { picture } = await view('scan.tif', { page: 3 });
  expect((await picture?.raw().toBuffer())?.subarray(0, 3)).toEqual(Buffer.from([0, 0, 255]));
  expect(await view('scan.tif', { page: 4 })).toMatchObject({
    failure: 'view_image: there is no page 4, the file has 3 pages: ~/scan.tif',
  });
});

test('shows a region of the upright image at its own size', async () => {
  const { view, path } = open();
  const mark = { create: { width: 100, height: 50, channels: 3, background: 'blue' } } as const;
  // Turned upright, the image is 3000 × 4000 pixels, and the mark lies at 2850, 200.
  await sheet(4000, 3000)
    .composite([{ input: await sharp(mark).png().toBuffer(), left: 200, top: 100 }])
    .withMetadata({ orientation: 6 })
    .toFile(path('plan.jpg'));
  const { picture, ...seen } = await view('plan.jpg', { region: [2850, 200, 500, 100] });
  const region = { x: 2850, y: 200, width: 150, height: 100 };
  expect(seen).toMatchObject({ original: { width: 3000, height: 4000 }, region, shown: { width: 150 } });
  expect(seen).toMatchObject({
    note: expect.stringContaining('(px, py) is (2850 + px, 200 + py) in the file.'),
  });
  const { data, info } = (await picture?.raw().toBuffer({ resolveWithObject: true })) ?? {};
  const pixel = (x: number, y: number) => data?.[3 * (y * (info?.width ?? 0) + x) + 2];
  expect([pixel(25, 50), pixel(75, 50)]).toEqual([expect.closeTo(255, -1), expect.closeTo(40, -1)]);

  expect(await view('plan.jpg', { region: [0, 1000, 3000, 3000], max_width: 1500 })).toMatchObject({
    note: expect.stringContaining('(px, py) is (px/0.5, 1000 + py/0.5) in the file.'),
  });
  expect(await view('plan.jpg', { region: [3000, 0, 10, 10] })).toMatchObject({
    failure: 'view_image: the region lies outside of the image: ~/plan.jpg',
  });
  expect(await view('plan.jpg', { region: [0, 0, 0, 0] })).toMatchObject({ shown: { height: 1568 } });
  expect(await view('plan.jpg', { region: [1, 2] })).toMatchObject({
    failure: expect.stringContaining('"region" must be a list of four numbers'),
  });
});

test('a photo is rotated upright and returned as JPEG', async () => {
  const { view, path } = open();
  await sheet(40, 30).withMetadata({ orientation: 6 }).toFile(path('site.JPG'));
  const { picture, ...seen } = await view('site.JPG');
  expect(seen).toMatchObject({ type: 'data:image/jpeg', original: { width: 30, height: 40 } });
  expect(await picture?.metadata()).toMatchObject({ width: 30, height: 40, format: 'jpeg' });
});

test('an image that is too large as PNG is returned as JPEG with a white background', async () => {
  const { view, path } = open();
  const side = 1300;
  const raw = { width: side, height: side, channels: 3 } as const;
  await sharp(randomBytes(side * side * 3), { raw })
    .ensureAlpha()
    .extend({ top: 40, background: { r: 0, g: 0, b: 0, alpha: 0 } })
    .png({ compressionLevel: 0 })
    .toFile(path('grain.png'));
  const { picture, ...seen } = await view('grain.png');
  expect(seen).toMatchObject({ type: 'data:image/jpeg', format: 'jpeg', scale: 1 });
  expect((await picture?.raw().toBuffer())?.[0]).toBeGreaterThan(250);
});

test('shows a scan of a whole A0 sheet', async () => {
  const { view, path } = open();
  const width = 19_866;
  const height = 28_087;
  const chunk = (name: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(name), data]);
    const length = Buffer.alloc(4);
    const sum = Buffer.alloc(4);
    length.writeUInt32BE(data.length);
    sum.writeUInt32BE(crc32(body));
    return Buffer.concat([length, body, sum]);
  };
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // One bit per pixel.
  header[8] = 1;
  const rows = deflateSync(Buffer.alloc((1 + Math.ceil(width / 8)) * height));
  const signature = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');
  const chunks = [chunk('IHDR', header), chunk('IDAT', rows), chunk('IEND', Buffer.alloc(0))];
  writeFileSync(path('scan.png'), Buffer.concat([signature, ...chunks]));
  expect(await view('scan.png')).toMatchObject({ original: { width, height }, shown: { height: 1568 } });
});

test.each([
  ['none.png', 'file does not exist: ~/none.png'],
  ['.', 'path is a directory: ~'],
  ['plan.pdf', 'not an image file (pdf); supported: png, jpg, jpeg, gif, webp, bmp, tif, tiff: ~/plan.pdf'],
  ['bad.png', 'could not decode this png file (PNG and JPEG are supported on win32): ~/bad.png'],
  // The filters of an SVG can take hours.
  ['svg.png', 'could not decode this png file (PNG and JPEG are supported on win32): ~/svg.png'],
  ['large.png', 'image larger than 15 MB: ~/large.png'],
])('does not show %s', async (file, message) => {
  const { view, path } = open('win32');
  for (const name of ['plan.pdf', 'bad.png']) writeFileSync(path(name), 'no image');
  writeFileSync(path('svg.png'), '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>');
  writeFileSync(path('large.png'), Buffer.alloc(15 * 1024 * 1024 + 1));
  expect(await view(file)).toEqual({ failure: `view_image: ${message}` });
});

// Windows has no pipes in folders.
test.skipIf(process.platform === 'win32')('does not wait for a named pipe', async () => {
  const { view, path } = open();
  execFileSync('mkfifo', [path('pipe.png')]);
  expect(await view('pipe.png')).toEqual({ failure: 'view_image: not a regular file: ~/pipe.png' });
});

test('macOS converts formats that aren’t supported otherwise', async () => {
  const { view, path } = open('darwin', async ({ args = [] }) => {
    const good = args[3]?.endsWith('plan.bmp');
    if (good) await sheet(10, 20).toFile(args.at(-1) ?? '');
    return { stdout: '', stderr: ' no bitmap\n', exit_code: good ? 0 : 13, timed_out: false, pid: 1 };
  });
  for (const name of ['plan.bmp', 'bad.bmp']) writeFileSync(path(name), 'BM');
  expect(await view('plan.bmp')).toMatchObject({ format: 'png', original: { width: 10, height: 20 } });
  expect(await view('bad.bmp')).toEqual({
    failure: 'view_image: could not decode image: ~/bad.bmp (no bitmap)',
  });
});
