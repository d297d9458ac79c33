/*
 * Large files are read in a worker, so that the page stays responsive. The worker keeps the content and sends
 * only the visible part.
 */

/** Functions that the page can call in a worker, by name. */
type Calls = Readonly<Record<string, (...args: never[]) => unknown>>;

interface Call {
  readonly name: string;
  readonly args: readonly never[];
}

type Answer = { readonly value: unknown } | { readonly failure: string };

/**
 * Handles the calls of the page. Called once at the end of a worker's module. Each function gets an
 * additional last argument: a signal that is aborted when the result is no longer needed.
 */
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
  /** Aborted when the result is no longer needed. */
  readonly signal?: AbortSignal;
}

/** Calls the functions of a worker from the page, until the signal is aborted. */
export class WorkerCalls<Answered extends Calls> {
  readonly #unanswered = new Set<(reason: Error) => void>();

  constructor(
    private readonly worker: Worker,
    signal: AbortSignal,
    /** Called when the signal is aborted. By default it terminates the worker. */
    end: () => void = () => worker.terminate(),
  ) {
    const close = () => {
      for (const reject of this.#unanswered) reject(new Error('The file was closed.'));
      this.#unanswered.clear();
      end();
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
      // A worker that can't start or runs out of memory sends no response.
      const fail = ({ message }: ErrorEvent) => reject(new Error(message));
      this.worker.addEventListener('error', fail);
      this.#unanswered.add(reject);
      signal?.addEventListener('abort', () => port1.postMessage(null), { once: true });
      port1.onmessage = ({ data }: MessageEvent<Answer>) => {
        port1.close();
        this.worker.removeEventListener('error', fail);
        this.#unanswered.delete(reject);
        if ('failure' in data) reject(new Error(data.failure));
        // The worker runs the functions that `Answered` describes.
        else resolve(data.value as Awaited<ReturnType<Answered[Name]>>);
      };
      this.worker.postMessage({ name, args }, [port2, ...transfer]);
    });
  }
}
