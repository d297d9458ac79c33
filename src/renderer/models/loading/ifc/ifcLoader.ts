import { aborted, throwIfAborted } from '../../aborted';
import type { ModelLoader } from '../../preparedModel';
import { IfcModelBuilder } from './IfcModelBuilder';
import type { IfcBatch, IfcNews, IfcStorey } from './records';
import IfcWorker from './worker?worker';

/** Starting the reader takes longer than reading a small file, so one waits ready for the next. */
let waiting: Worker | undefined;

export const loadIfc: ModelLoader['load'] = async (bytes, { signal, onProgress } = {}) => {
  throwIfAborted(signal);
  const builder = new IfcModelBuilder();
  const worker = waiting ?? new IfcWorker();
  waiting = undefined;
  try {
    const storeys = await readFile(worker, bytes, signal, (batch) => {
      builder.add(batch);
      onProgress?.(batch.done, batch.total);
    });
    return await builder.finish(storeys, signal);
  } catch (error) {
    builder.dispose();
    throw error;
  } finally {
    worker.terminate();
    waiting ??= startWaiting();
  }
};

function startWaiting(): Worker {
  const worker = new IfcWorker();
  worker.addEventListener('error', () => {
    if (waiting === worker) waiting = undefined;
  });
  return worker;
}

function readFile(
  worker: Worker,
  bytes: Uint8Array<ArrayBuffer>,
  signal: AbortSignal | undefined,
  onBatch: (batch: IfcBatch) => void,
): Promise<readonly IfcStorey[]> {
  return new Promise((resolve, reject) => {
    const take = (news: IfcNews) => {
      if (news.kind === 'end') resolve(news.storeys);
      else if (news.kind === 'failure') reject(new Error(news.message));
      else if (!signal?.aborted) onBatch(news);
    };
    worker.addEventListener('message', ({ data }: MessageEvent<IfcNews>) => {
      try {
        take(data);
      } catch (error) {
        reject(error);
      }
    });
    worker.addEventListener('error', () => reject(new Error('the reader stopped.')));
    signal?.addEventListener('abort', () => reject(aborted()), { once: true });
    worker.postMessage(bytes, [bytes.buffer]);
  });
}
