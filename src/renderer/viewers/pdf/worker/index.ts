import {
  getDocument,
  OPS,
  type PageViewport,
  type PDFDataRangeTransport,
  type PDFDocumentLoadingTask,
  type PDFDocumentProxy,
  type PDFPageProxy,
  PDFWorker,
} from 'pdfjs-dist/legacy/build/pdf.mjs';
import ParsingWorker from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker';
import { fieldsOf } from '../../../../shared/read';
import { ReadProblem, readAs } from '../../../app/files/readAs';
import { answerCalls } from '../../kit/workerCalls';
import { LARGE_PICTURE, type OpenedPdf, type PageSize, type PdfCalls } from './calls';
import { LargeFile, PART_SIZE } from './LargeFile';
import { readComments } from './readComments';
import { NoFilters, ownerDocument, withoutAnimationFrames } from './scope';

/*
 * Holds a PDF document and draws its pages in a worker, so that complex plans don't block the window. The
 * library's `legacy` modules contain functions that browsers before version 145 lack.
 */

const worker = PDFWorker.create({ port: new ParsingWorker() });

/**
 * Returns the address of a folder with character maps, fonts or decoders. These are only loaded for files
 * that need them.
 */
const folder = (name: string) => new URL(`/pdfjs/${name}/`, location.origin).href;

const LETTER: PageSize = { width: 612, height: 792 };

/** Time in ms after which the rest of a large file is read, even if its first drawing isn't finished. */
const FIRST_DRAWING_MS = 2000;

/** Maximum number of pages. A window can't lay out many more, and a tiny file can claim millions. */
const MAX_PAGES = 20_000;

/**
 * Time in ms after which a page is searched for pictures that may never be drawn. Reducing a picture that is only
 * a little too large takes up to half a minute.
 */
const LONG_DRAWING_MS = 60_000;
/** Maximum width and height in pixels of pictures that the browser draws without reducing them. */
const MAX_PICTURE_SIDE = 32_767;

let opening: PDFDocumentLoadingTask;
let doc: PDFDocumentProxy;
let largeFile: LargeFile | null = null;

function sizeOf(page: PDFPageProxy): PageSize {
  const { width, height } = page.getViewport({ scale: 1 });
  return { width, height };
}

async function openDocument(
  source: { readonly data: Uint8Array } | { readonly range: PDFDataRangeTransport },
): Promise<OpenedPdf> {
  opening = getDocument({
    ...source,
    rangeChunkSize: PART_SIZE,
    worker,
    ownerDocument: ownerDocument as unknown as HTMLDocument,
    FilterFactory: NoFilters,
    cMapUrl: folder('cmaps'),
    iccUrl: folder('iccs'),
    standardFontDataUrl: folder('standard_fonts'),
    wasmUrl: folder('wasm'),
    useWorkerFetch: true,
  });
  const task = opening;
  doc = await task.promise.catch((error) => {
    throw task.destroyed ? new DOMException('The file was closed.', 'AbortError') : error;
  });
  if (doc.numPages > MAX_PAGES) {
    const [count, limit] = [doc.numPages, MAX_PAGES].map((pages) => pages.toLocaleString('en-US'));
    throw new ReadProblem(`This PDF file has ${count} pages. Dolva shows files of up to ${limit} pages.`);
  }
  if (doc.numPages === 1 && (await isXfaForm())) {
    throw new ReadProblem('This PDF file is an XFA form, which only some programs can show.');
  }
  return { pageCount: doc.numPages, pageSize: await doc.getPage(1).then(sizeOf, () => LETTER) };
}

/** Whether the file is a form that only contains a page asking the reader to wait. */
async function isXfaForm(): Promise<boolean> {
  // A file with damaged metadata can still be shown.
  const metadata = await doc.getMetadata().catch(() => null);
  const { IsXFAPresent, IsAcroFormPresent } = fieldsOf(metadata?.info);
  return IsXFAPresent === true && IsAcroFormPresent !== true;
}

/**
 * Throws if a drawing takes long because of a picture that is too large for the browser. The library would wait
 * for such a picture forever. Never resolves otherwise.
 */
async function refuseLargePicture(page: PDFPageProxy, signal: AbortSignal): Promise<never> {
  await new Promise((wait) => setTimeout(wait, LONG_DRAWING_MS));
  if (!signal.aborted) {
    const { fnArray, argsArray } = await page.getOperatorList();
    const isTooLarge = fnArray.some((operator, index) => {
      if (operator !== OPS.paintImageXObject) return false;
      const [, width, height] = argsArray[index] as readonly [id: string, width: number, height: number];
      return Math.max(width, height) > MAX_PICTURE_SIDE;
    });
    if (isTooLarge) throw new ReadProblem(LARGE_PICTURE);
  }
  return new Promise(() => {});
}

/** Returns the text of a page. A damaged page has none, as on the screen. */
async function readPlainText(pageNumber: number): Promise<string> {
  const content = await doc.getPage(pageNumber).then(
    (page) => page.getTextContent(),
    () => null,
  );
  return (content?.items ?? [])
    .map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : ''))
    .join('');
}

type Handlers = {
  readonly [Name in keyof PdfCalls]: (
    ...args: [...Parameters<PdfCalls[Name]>, AbortSignal]
  ) => Promise<ReturnType<PdfCalls[Name]>>;
};

const handlers: Handlers = {
  open: (data) => readAs('PDF', data, () => openDocument({ data })),

  async openLarge(address, size) {
    const file = new LargeFile(address, size);
    largeFile = file;
    try {
      return await readAs('PDF', null, () => file.unlessBroken(openDocument({ range: file })));
    } catch (error) {
      file.abort();
      throw error;
    }
  },

  async readRest() {
    const file = largeFile;
    if (!file) return;
    // A hidden window may never draw.
    setTimeout(() => file.readRest(), FIRST_DRAWING_MS);
    await file.rest;
  },

  sizes: (first, count) =>
    Promise.all(Array.from({ length: count }, (_, at) => doc.getPage(first + at).then(sizeOf, () => LETTER))),

  async draw(canvas, pageNumber, { x, y }, density, signal) {
    const page = await doc.getPage(pageNumber);
    signal.throwIfAborted();
    const viewport = page.getViewport({ scale: density, offsetX: -x * density, offsetY: -y * density });
    const task = page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport });
    signal.addEventListener('abort', () => task.cancel());
    const drawing = new AbortController();
    try {
      await Promise.race([task.promise, refuseLargePicture(page, drawing.signal)]);
    } catch (error) {
      task.cancel();
      throw error;
    } finally {
      drawing.abort();
    }
    largeFile?.readRest();
    return createImageBitmap(canvas);
  },

  async capture(pageNumber, density, { width, height, x, y }) {
    const page = await doc.getPage(pageNumber);
    const canvas = new OffscreenCanvas(width, height);
    const viewport = page.getViewport({ scale: density, offsetX: x, offsetY: y });
    const target = canvas as unknown as HTMLCanvasElement;
    await withoutAnimationFrames(
      () => page.render({ canvas: target, viewport, background: '#ffffff' }).promise,
    );
    page.cleanup();
    return canvas.transferToImageBitmap();
  },

  async text(pageNumber) {
    const page = await doc.getPage(pageNumber);
    // Text is measured at this scale, which is large enough for exact widths.
    const { scale, rotation, rawDims, userUnit } = page.getViewport({ scale: 2 });
    const viewport = { scale, rotation, rawDims, userUnit } as PageViewport;
    return { content: await page.getTextContent(), viewport };
  },

  plainTexts: (first, count) =>
    Promise.all(Array.from({ length: count }, (_, at) => readPlainText(first + at))),

  labels: () => doc.getPageLabels(),

  comments: async (pageNumber) => readComments(await doc.getPage(pageNumber)),

  close() {
    // Otherwise, the core would keep the file open until all of it is read.
    largeFile?.abort();
    largeFile = null;
    return opening.destroy();
  },
};

answerCalls(handlers);
