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

/** Stands at the end of a worker's module. */
export function answerCalls(calls: Calls): void {
  addEventListener('message', ({ data, ports: [port] }: MessageEvent<Call>) => {
    port?.postMessage(answerOf(calls, data));
  });
}

function answerOf(calls: Calls, { name, args }: Call): Answer {
  try {
    return { value: calls[name]?.(...args) };
  } catch (error) {
    return { failure: error instanceof Error ? error.message : String(error) };
  }
}

/** The page's end of a worker, which lives until the signal is aborted. */
export class WorkerCalls<Answered extends Calls> {
  constructor(
    private readonly worker: Worker,
    signal: AbortSignal,
  ) {
    if (signal.aborted) worker.terminate();
    signal.addEventListener('abort', () => worker.terminate());
  }

  call<Name extends keyof Answered>(
    name: Name,
    args: Parameters<Answered[Name]>,
    transfer: readonly Transferable[] = [],
  ): Promise<ReturnType<Answered[Name]>> {
    return new Promise((resolve, reject) => {
      const { port1, port2 } = new MessageChannel();
      // A worker that can't start, or runs out of memory, answers nothing.
      const fail = ({ message }: ErrorEvent) => reject(new Error(message));
      this.worker.addEventListener('error', fail);
      port1.onmessage = ({ data }: MessageEvent<Answer>) => {
        port1.close();
        this.worker.removeEventListener('error', fail);
        if ('failure' in data) reject(new Error(data.failure));
        // The worker answers by the very functions that `Answered` describes.
        else resolve(data.value as ReturnType<Answered[Name]>);
      };
      this.worker.postMessage({ name, args }, [port2, ...transfer]);
    });
  }
}
