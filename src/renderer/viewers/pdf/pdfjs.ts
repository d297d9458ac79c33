import { getDocument, type PDFDocumentProxy, type PDFPageProxy, PDFWorker } from 'pdfjs-dist';
import ParsingWorker from 'pdfjs-dist/build/pdf.worker.min.mjs?worker';
import { readFileBytes } from '../kit/fileBytes';

/** In points, as the page is shown. */
export interface PageSize {
  readonly width: number;
  readonly height: number;
}

export interface OpenPdf {
  readonly doc: PDFDocumentProxy;
  /** Of the first page, and of the others until they are measured. */
  readonly pageSize: PageSize;
}

const LETTER: PageSize = { width: 612, height: 792 };

/** One for all documents of the window. It starts while the first file is still being read. */
const worker = PDFWorker.create({ port: new ParsingWorker() });

/** Character maps, fonts and decoders, fetched only for the files that need them. */
const folder = (name: string) => new URL(`/pdfjs/${name}/`, location.href).href;

/** The document lives until the signal ends it. */
export async function openPdf(source: string, signal: AbortSignal): Promise<OpenPdf> {
  const data = await readFileBytes(source, signal);
  signal.throwIfAborted();
  const task = getDocument({
    data,
    worker,
    cMapUrl: folder('cmaps'),
    iccUrl: folder('iccs'),
    standardFontDataUrl: folder('standard_fonts'),
    wasmUrl: folder('wasm'),
    // Nothing in a file may become code.
    isEvalSupported: false,
  });
  signal.addEventListener('abort', () => void task.destroy().catch(() => {}), { once: true });
  const doc = await task.promise;
  return { doc, pageSize: await doc.getPage(1).then(sizeOf, () => LETTER) };
}

export function sizeOf(page: PDFPageProxy): PageSize {
  const { width, height } = page.getViewport({ scale: 1 });
  return { width, height };
}
