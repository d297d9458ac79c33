import { readFileBytes, withDownloadNotice } from '../../app/files/fileBytes';
import { WorkerCalls } from '../kit/workerCalls';
import type { PageComment, PagePicture, PageRegion, PageSize, PageText, PdfCalls } from './worker/calls';
import PdfWorker from './worker?worker';

/**
 * A worker for the next file. One is kept ready, because loading the PDF library takes longer than opening a
 * file.
 */
const idle = [new PdfWorker()];

/** Time in ms that a worker has to close its file. */
const CLOSING_MS = 1000;

/** Size in bytes from which the first page is shown before the whole file has been read. */
const LARGE_FILE = 16 * 1024 * 1024;

/** Number of pages whose texts are read at once. */
const TEXTS_AT_ONCE = 50;

/** An open PDF file. A worker of its own reads and draws it. */
export class PdfDocument {
  readonly #calls: WorkerCalls<PdfCalls>;
  /** Texts of `TEXTS_AT_ONCE` pages each, keyed by the first page. */
  readonly #plainTexts = new Map<number, Promise<readonly string[]>>();
  pageCount = 0;
  /** Size of the first page. */
  pageSize: PageSize = { width: 0, height: 0 };

  private constructor(signal: AbortSignal) {
    const worker = idle.pop() ?? new PdfWorker();
    this.#calls = new WorkerCalls(worker, signal, () => {
      // A damaged file can keep its worker busy forever, so only a worker that responds is used again.
      const replacement = setTimeout(() => {
        worker.terminate();
        if (idle.length === 0) idle.push(new PdfWorker());
      }, CLOSING_MS);
      const reuse = () => {
        clearTimeout(replacement);
        if (idle.length === 0) idle.push(worker);
        else worker.terminate();
      };
      this.#calls.call('close', []).then(reuse, () => {});
    });
  }

  /** Opens a file. It is closed when the signal aborts. */
  static async open(source: string, signal: AbortSignal): Promise<PdfDocument> {
    const data = await readFileBytes(source, signal);
    signal.throwIfAborted();
    const pdf = new PdfDocument(signal);
    return Object.assign(pdf, await pdf.#calls.call('open', [data], { transfer: [data.buffer] }));
  }

  /**
   * Opens a file as soon as its first page can be drawn. Call `readRest` next: until then, the core keeps a
   * large file open. The document is closed when the signal aborts.
   */
  static async openFirstPage(source: string, signal: AbortSignal): Promise<PdfDocument> {
    // For a file on the web, the size is 0.
    const { size } = await dolva.fs.stat(source);
    if (size < LARGE_FILE) return PdfDocument.open(source, signal);
    const { $bytes } = await dolva.fs.fileTicket(source);
    signal.throwIfAborted();
    const pdf = new PdfDocument(signal);
    const address = new URL(`bytes/${$bytes}`, location.href).href;
    const opened = await withDownloadNotice(source, pdf.#calls.call('openLarge', [address, size]));
    return Object.assign(pdf, opened);
  }

  /** Reads the rest of the file after `openFirstPage`. If that fails, pages may be missing. */
  readRest(): Promise<void> {
    return this.#calls.call('readRest', []);
  }

  sizes(first: number, count: number): Promise<readonly PageSize[]> {
    return this.#calls.call('sizes', [first, count]);
  }

  /**
   * Draws a region into a canvas of its size, where the drawing appears step by step. Returns the finished
   * drawing.
   */
  draw(
    canvas: HTMLCanvasElement,
    pageNumber: number,
    region: PageRegion,
    density: number,
    signal: AbortSignal,
  ): Promise<ImageBitmap> {
    const surface = canvas.transferControlToOffscreen();
    return this.#calls.call('draw', [surface, pageNumber, region, density], { transfer: [surface], signal });
  }

  capture(pageNumber: number, density: number, picture: PagePicture): Promise<ImageBitmap> {
    return this.#calls.call('capture', [pageNumber, density, picture]);
  }

  /** Returns the texts of the pages from `first` to `last`, with their line breaks. */
  async plainTexts(first: number, last: number): Promise<readonly string[]> {
    const texts: string[] = [];
    for (let start = first - ((first - 1) % TEXTS_AT_ONCE); start <= last; start += TEXTS_AT_ONCE) {
      const count = Math.min(TEXTS_AT_ONCE, this.pageCount - start + 1);
      const reading = this.#plainTexts.get(start) ?? this.#calls.call('plainTexts', [start, count]);
      this.#plainTexts.set(start, reading);
      texts.push(...(await reading).slice(Math.max(0, first - start), last - start + 1));
    }
    return texts;
  }

  labels(): Promise<readonly string[] | null> {
    return this.#calls.call('labels', []);
  }

  comments(pageNumber: number): Promise<readonly PageComment[]> {
    return this.#calls.call('comments', [pageNumber]);
  }

  text(pageNumber: number): Promise<PageText> {
    return this.#calls.call('text', [pageNumber]);
  }
}
