import { PNG } from 'pngjs';
import { beforeAll, expect, test, vi } from 'vitest';
import { buildThread, startThread } from '../../testing/threads';
import { createPngEncoder } from './pngEncoder';

let program: string;
beforeAll(async () => {
  program = await buildThread(new URL('./pngThread.ts', import.meta.url));
});

/** One opaque pixel in memory that others use, too, as small buffers of Node do. */
function pixel(grey: number) {
  const pixels = new Uint8Array(64).fill(grey).subarray(8, 12);
  pixels[3] = 255;
  return { width: 1, height: 1, pixels };
}
const greyOf = (png: string) => PNG.sync.read(Buffer.from(png, 'base64')).data[0];

test('pictures encoded at once each get their own file, and keep their pixels', async () => {
  const warnings = vi.spyOn(console, 'warn');
  const { encodePng } = createPngEncoder(() => startThread(program));
  const pictures = [pixel(1), pixel(2), pixel(3)];
  expect((await Promise.all(pictures.map(encodePng))).map(greyOf)).toEqual([1, 2, 3]);
  expect(pictures[0]?.pixels.buffer.byteLength).toBe(64);
  expect(warnings).not.toHaveBeenCalled();
});

test('a thread that breaks takes only its own pictures along, and they are encoded without it', async () => {
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const broken = `
    import { parentPort } from 'node:worker_threads';
    parentPort.on('message', () => { throw new Error('out of memory'); });`;
  const programs = [broken, program];
  const { encodePng } = createPngEncoder(() => startThread(programs.shift() ?? ''));
  expect((await Promise.all([encodePng(pixel(1)), encodePng(pixel(2))])).map(greyOf)).toEqual([1, 2]);
  expect(String(warnings.mock.calls[0]?.[1])).toBe('Error: png worker failed: out of memory');
  // The first thread's exit is told only now.
  expect(greyOf(await encodePng(pixel(3)))).toBe(3);
  expect(warnings).toHaveBeenCalledTimes(2);
});
