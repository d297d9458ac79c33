/*
 * Large files are read in a worker, so that the page stays quick meanwhile. The worker keeps what it read and
 * hands over the part that is shown.
 */

/** What a worker does for its page, by name. */
type Calls = Readonly<Record<string, (...args: never[]) => unknown>>;

interface Call {
  readonly name: string;
  readonly args: readonly never[];
}

type Answer = { readonly value: unknown } | { readonly failure: string };

/** Stands at the end of a worker's module. Each call gets a last argument more: a signal that ends it early. */
export function answerCalls(calls: Calls): void {
  addEventListener('message', ({ data, ports: [port] }: MessageEvent<Call>) => {
    if (!port) return;
    const stop = new AbortController();
    port.onmessage = () => stop.abort();
    void answerOf(calls, data, stop.signal).then((answer) => {
      const picture = 'value' in answer && answer.value instanceof ImageBitmap ? [answer.value] : [];
      port.postMessage(answer, picture);
    });
  });
}

async function answerOf(calls: Calls, { name, args }: Call, signal: AbortSignal): Promise<Answer> {
  try {
    return { value: await calls[name]?.(...args, signal as never) };
  } catch (error) {
    return { failure: error instanceof Error ? error.message : String(error) };
  }
}

interface CallOptions {
  readonly transfer?: readonly Transferable[];
  /** The answer is not wanted any more. */
  readonly signal?: AbortSignal;
}

/** The page's end of a worker, in use until the signal is aborted. */
export class WorkerCalls<Answered extends Calls> {
  readonly #unanswered = new Set<(reason: Error) => void>();

  constructor(
    private readonly worker: Worker,
    signal: AbortSignal,
    /** What becomes of the worker then. */
    end: () => void = () => worker.terminate(),
  ) {
    const close = () => {
      end();
      for (const reject of this.#unanswered) reject(new Error('The file was closed.'));
    };
    if (signal.aborted) close();
    signal.addEventListener('abort', close, { once: true });
  }

  call<Name extends keyof Answered>(
    name: Name,
    args: Parameters<Answered[Name]>,
    { transfer = [], signal }: CallOptions = {},
  ): Promise<Awaited<ReturnType<Answered[Name]>>> {
    return new Promise((resolve, reject) => {
      const { port1, port2 } = new MessageChannel();
      // A worker that can't start, or runs out of memory, answers nothing.
      const fail = ({ message }: ErrorEvent) => reject(new Error(message));
      this.worker.addEventListener('error', fail);
      this.#unanswered.add(reject);
      signal?.addEventListener('abort', () => port1.postMessage(null), { once: true });
      port1.onmessage = ({ data }: MessageEvent<Answer>) => {
        port1.close();
        this.worker.removeEventListener('error', fail);
        this.#unanswered.delete(reject);
        if ('failure' in data) reject(new Error(data.failure));
        // The worker answers by the very functions that `Answered` describes.
        else resolve(data.value as Awaited<ReturnType<Answered[Name]>>);
      };
      this.worker.postMessage({ name, args }, [port2, ...transfer]);
    });
  }
}
