import {
  getDocument,
  type PageViewport,
  type PDFDocumentLoadingTask,
  type PDFDocumentProxy,
  type PDFPageProxy,
  PDFWorker,
} from 'pdfjs-dist';
import ParsingWorker from 'pdfjs-dist/build/pdf.worker.min.mjs?worker';
import type { AnswerMessage, CallMessage, PageSize, PdfCalls } from './calls';
import { MaskFilters } from './MaskFilters';
import { ownerDocument } from './scope';

/*
 * Holds one document and draws its pages, so that the heaviest plan never keeps the page itself from its
 * next frame.
 */

const worker = PDFWorker.create({ port: new ParsingWorker() });

/** Character maps, fonts and decoders, fetched only for the files that need them. */
const folder = (name: string) => new URL(`/pdfjs/${name}/`, location.origin).href;

const LETTER: PageSize = { width: 612, height: 792 };

let opening: PDFDocumentLoadingTask;
let doc: PDFDocumentProxy;

function sizeOf(page: PDFPageProxy): PageSize {
  const { width, height } = page.getViewport({ scale: 1 });
  return { width, height };
}

type Handlers = {
  readonly [Name in keyof PdfCalls]: (
    signal: AbortSignal,
    ...args: Parameters<PdfCalls[Name]>
  ) => Promise<ReturnType<PdfCalls[Name]>>;
};

const handlers: Handlers = {
  async open(_signal, data) {
    opening = getDocument({
      data,
      worker,
      ownerDocument: ownerDocument as unknown as HTMLDocument,
      FilterFactory: MaskFilters,
      cMapUrl: folder('cmaps'),
      iccUrl: folder('iccs'),
      standardFontDataUrl: folder('standard_fonts'),
      wasmUrl: folder('wasm'),
      useWorkerFetch: true,
      // Nothing in a file may become code.
      isEvalSupported: false,
    });
    doc = await opening.promise;
    return { pageCount: doc.numPages, pageSize: await doc.getPage(1).then(sizeOf, () => LETTER) };
  },

  sizes: (_signal, first, count) =>
    Promise.all(Array.from({ length: count }, (_, at) => doc.getPage(first + at).then(sizeOf, () => LETTER))),

  async draw(signal, canvas, pageNumber, { x, y }, density) {
    const page = await doc.getPage(pageNumber);
    signal.throwIfAborted();
    const viewport = page.getViewport({ scale: density, offsetX: -x * density, offsetY: -y * density });
    const task = page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport });
    signal.addEventListener('abort', () => task.cancel());
    await task.promise;
  },

  async text(_signal, pageNumber) {
    const page = await doc.getPage(pageNumber);
    // Runs of text are measured at this scale, large enough for their widths to be exact.
    const { scale, rotation, rawDims } = page.getViewport({ scale: 2 });
    const viewport = { scale, rotation, rawDims } as PageViewport;
    return { content: await page.getTextContent(), viewport };
  },

  close: () => opening.destroy(),
};

const page = self as unknown as Worker;
const running = new Map<number, AbortController>();

async function answer({ id, name, args = [] }: CallMessage): Promise<void> {
  if (!name) {
    running.get(id)?.abort();
    return;
  }
  const stop = new AbortController();
  running.set(id, stop);
  const handler = handlers[name] as (signal: AbortSignal, ...args: readonly unknown[]) => Promise<unknown>;
  const result: AnswerMessage = await handler(stop.signal, ...args).then(
    (value) => ({ id, value }),
    (error: unknown) => ({ id, error: error instanceof Error ? error.message : String(error) }),
  );
  running.delete(id);
  page.postMessage(result);
}

page.addEventListener('message', ({ data }) => void answer(data));
