import { readFileBytes } from '../kit/fileBytes';
import type { AnswerMessage, CallMessage, PageRegion, PageSize, PageText, PdfCalls } from './worker/calls';
import PdfWorker from './worker?worker';

/** Always one in reserve, so that a file never waits for the library to load. */
let spare = new PdfWorker();

function takeWorker(): Worker {
  const worker = spare;
  spare = new PdfWorker();
  return worker;
}

interface Pending {
  readonly resolve: (value: never) => void;
  readonly reject: (error: Error) => void;
}

/** An open file, which lives in a worker of its own. */
export class PdfDocument {
  readonly #worker = takeWorker();
  readonly #pending = new Map<number, Pending>();
  #lastCall = 0;
  pageCount = 0;
  /** Of the first page. */
  pageSize: PageSize = { width: 0, height: 0 };

  private constructor() {
    this.#worker.addEventListener('message', ({ data }: MessageEvent<AnswerMessage>) => {
      const call = this.#pending.get(data.id);
      this.#pending.delete(data.id);
      if (data.error === undefined) call?.resolve(data.value as never);
      else call?.reject(new Error(data.error));
    });
  }

  /** The document closes with the signal. */
  static async open(source: string, signal: AbortSignal): Promise<PdfDocument> {
    const data = await readFileBytes(source, signal);
    signal.throwIfAborted();
    const pdf = new PdfDocument();
    signal.addEventListener('abort', () => pdf.#close(), { once: true });
    return Object.assign(pdf, await pdf.#call('open', [data], { transfer: [data.buffer] }));
  }

  #close(): void {
    this.#worker.terminate();
    for (const { reject } of this.#pending.values()) reject(new Error('The document was closed.'));
    this.#pending.clear();
  }

  sizes(first: number, count: number): Promise<readonly PageSize[]> {
    return this.#call('sizes', [first, count]);
  }

  /** Draws into a canvas that has its size; the drawing can be seen growing. */
  draw(
    canvas: HTMLCanvasElement,
    pageNumber: number,
    region: PageRegion,
    density: number,
    signal: AbortSignal,
  ): Promise<void> {
    const surface = canvas.transferControlToOffscreen();
    return this.#call('draw', [surface, pageNumber, region, density], { transfer: [surface], signal });
  }

  text(pageNumber: number): Promise<PageText> {
    return this.#call('text', [pageNumber]);
  }

  #call<Name extends keyof PdfCalls>(
    name: Name,
    args: Parameters<PdfCalls[Name]>,
    { transfer = [], signal }: { readonly transfer?: Transferable[]; readonly signal?: AbortSignal } = {},
  ): Promise<ReturnType<PdfCalls[Name]>> {
    this.#lastCall += 1;
    const id = this.#lastCall;
    const send = (message: CallMessage, moved: Transferable[] = []) =>
      this.#worker.postMessage(message, moved);
    signal?.addEventListener('abort', () => send({ id }), { once: true });
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { resolve, reject });
      send({ id, name, args }, transfer);
    });
  }
}
