import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LargeFile, PART_SIZE } from './LargeFile';

// The real module needs a browser.
vi.mock('pdfjs-dist/legacy/build/pdf.mjs', () => ({
  PDFDataRangeTransport: class {
    constructor(readonly length: number) {}
    onDataRange() {}
    onDataProgressiveRead() {}
    onDataProgressiveDone() {}
  },
}));

const SIZE = 2000 * PART_SIZE;
const requests: string[] = [];
let sendWhole: ReadableStreamDefaultController<Uint8Array>;

beforeEach(() => {
  requests.length = 0;
  vi.stubGlobal('fetch', async (_address: string, { headers }: { headers: Record<string, string> }) => {
    if (headers.parts) {
      requests.push(headers.parts);
      return new Response(new Uint8Array(SIZE));
    }
    const body = new ReadableStream({
      start: (controller) => {
        sendWhole = controller;
      },
    });
    return new Response(body, { headers: { 'content-length': String(SIZE) } });
  });
});
afterEach(() => vi.unstubAllGlobals());

const want = (file: LargeFile, count: number) => {
  for (let part = 0; part < count; part += 1) {
    file.requestDataRange(2 * part * PART_SIZE, (2 * part + 1) * PART_SIZE);
  }
};

test('parts that are wanted at the same time are read with one request', async () => {
  const file = new LargeFile('bytes/1', SIZE);
  const onDataRange = vi.spyOn(file, 'onDataRange');
  want(file, 100);
  await expect.poll(() => onDataRange.mock.calls.length).toBe(100);
  expect(requests).toHaveLength(1);
  expect(onDataRange.mock.calls[99]).toEqual([198 * PART_SIZE, new Uint8Array(PART_SIZE)]);
});

test('if too many parts are wanted, the whole file is read instead', async () => {
  const file = new LargeFile('bytes/1', SIZE);
  const onRead = vi.spyOn(file, 'onDataProgressiveRead');
  want(file, 1000);
  sendWhole.enqueue(new Uint8Array(10));
  await expect.poll(() => onRead.mock.calls.length).toBe(1);
  expect(requests).toEqual([]);
});

test('a transfer that breaks off is reported, also to a caller that waits for a part', async () => {
  const file = new LargeFile('bytes/1', SIZE);
  const opening = file.unlessBroken(new Promise(() => {}));
  file.readRest();
  sendWhole.error(new Error('connection lost'));
  await expect(file.rest).rejects.toThrow('changed or became unavailable');
  await expect(opening).rejects.toThrow('changed or became unavailable');
});
