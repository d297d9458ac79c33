import { ReadProblem } from '../../../app/files/readAs';
import { aborted, isAbort, throwIfAborted } from '../../aborted';
import type { ModelLoader } from '../../preparedModel';
import { IfcModelBuilder } from './IfcModelBuilder';
import type { IfcBatch, IfcNews, IfcStorey } from './records';
import IfcWorker from './worker?worker';

const STOPPED = "This IFC file can't be read: the reader stopped, perhaps for want of memory.";

/** Starting the reader takes longer than reading a small file, so one waits ready for the next. */
let waiting: Worker | undefined;

export const loadIfc: ModelLoader['load'] = async (bytes, { signal, onProgress } = {}) => {
  throwIfAborted(signal);
  const isCut = endsInMiddle(bytes);
  const builder = new IfcModelBuilder();
  const worker = waiting ?? new IfcWorker();
  waiting = undefined;
  try {
    const storeys = await readFile(worker, bytes, signal, (batch) => {
      builder.add(batch);
      onProgress?.(batch.done, batch.total);
    });
    const model = await builder.finish(storeys, signal);
    if (isCut) model.warnings.push('This file ends in its middle: parts of the model are missing.');
    return model;
  } catch (error) {
    builder.dispose();
    if (!isCut || isAbort(error)) throw error;
    throw new ReadProblem("This IFC file can't be read: it ends in its middle.", { cause: error });
  } finally {
    worker.terminate();
    startIfcReader();
  }
};

/** For the next file, which then needn't wait for it. */
export function startIfcReader(): void {
  waiting ??= startWaiting();
}

/** As after a copy or a download that broke off. The reader takes what there is without a word. */
function endsInMiddle(bytes: Uint8Array): boolean {
  const text = (part: Uint8Array) => new TextDecoder('latin1').decode(part);
  // Some programs leave blanks behind the last line.
  const [start, end] = [text(bytes.subarray(0, 4096)), text(bytes.subarray(-4096))];
  return /ISO-10303-21\s*;/i.test(start) && !/END-ISO-10303-21\s*;/i.test(end);
}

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
      else if (news.kind === 'failure') reject(new ReadProblem(news.message));
      else if (!signal?.aborted) onBatch(news);
    };
    worker.addEventListener('message', ({ data }: MessageEvent<IfcNews>) => {
      try {
        take(data);
      } catch (error) {
        reject(error);
      }
    });
    worker.addEventListener('error', () => reject(new ReadProblem(STOPPED)));
    signal?.addEventListener('abort', () => reject(aborted()), { once: true });
    worker.postMessage(bytes, [bytes.buffer]);
  });
}
