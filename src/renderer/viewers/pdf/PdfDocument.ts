import { readFileBytes } from '../kit/fileBytes';
import type { AnswerMessage, CallMessage, PageRegion, PageSize, PageText, PdfCalls } from './worker/calls';
import PdfWorker from './worker?worker';

/** Loading the library takes longer than opening a file, so one worker stays for the next. */
const idle = [new PdfWorker()];
let lastCall = 0;

interface Pending {
  readonly resolve: (value: never) => void;
  readonly reject: (error: Error) => void;
}

/** An open file, which lives in a worker of its own. */
export class PdfDocument {
  readonly #worker = idle.pop() ?? new PdfWorker();
  readonly #pending = new Map<number, Pending>();
  pageCount = 0;
  /** Of the first page. */
  pageSize: PageSize = { width: 0, height: 0 };

  private constructor() {
    this.#worker.addEventListener('message', this.#settle);
  }

  readonly #settle = ({ data }: MessageEvent<AnswerMessage>) => {
    const call = this.#pending.get(data.id);
    this.#pending.delete(data.id);
    if (data.error === undefined) call?.resolve(data.value as never);
    else call?.reject(new Error(data.error));
  };

  /** The document closes with the signal. */
  static async open(source: string, signal: AbortSignal): Promise<PdfDocument> {
    const data = await readFileBytes(source, signal);
    signal.throwIfAborted();
    const pdf = new PdfDocument();
    signal.addEventListener('abort', () => pdf.#close(), { once: true });
    return Object.assign(pdf, await pdf.#call('open', [data], { transfer: [data.buffer] }));
  }

  #close(): void {
    this.#worker.removeEventListener('message', this.#settle);
    if (idle.length > 0) this.#worker.terminate();
    else {
      this.#call('close', []).catch(() => {});
      idle.push(this.#worker);
    }
    for (const { reject } of this.#pending.values()) reject(new Error('The document was closed.'));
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
    lastCall += 1;
    const id = lastCall;
    const send = (message: CallMessage, moved: Transferable[] = []) =>
      this.#worker.postMessage(message, moved);
    signal?.addEventListener('abort', () => send({ id }), { once: true });
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { resolve, reject });
      send({ id, name, args }, transfer);
    });
  }
}
