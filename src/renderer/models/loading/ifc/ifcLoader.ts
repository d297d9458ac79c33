import { buildSettings } from '../../../app/buildSettings';
import { ReadProblem } from '../../../app/files/readAs';
import { aborted, isAbort, throwIfAborted } from '../../aborted';
import type { LoadOptions, ModelLoader, PreparedModel } from '../../preparedModel';
import { IfcModelBuilder } from './IfcModelBuilder';
import type { IfcBatch, IfcEnd, IfcMessage } from './records';
import type { IfcReading } from './worker';
import IfcWorker from './worker?worker';

const STOPPED =
  'This IFC file can’t be read: the reader stopped, perhaps because there wasn’t enough memory.';

const MIB = 1024 * 1024;
/**
 * Number of readers for each file size, and the cores and memory that they need. Each reader holds the whole
 * file.
 */
const READERS = [
  { count: 4, fromBytes: 50 * MIB, cores: 8, memoryGb: 8 },
  { count: 2, fromBytes: 5 * MIB, cores: 4, memoryGb: 4 },
];

/**
 * Reader for the next file. It is started early, because starting it takes longer than reading a small file.
 */
let waiting: Worker | undefined;

export const loadIfc: ModelLoader['load'] = async (bytes, options = {}) => {
  throwIfAborted(options.signal);
  const isCut = endsInMiddle(bytes);
  const draft = draftVersionOf(bytes);
  try {
    const model = await loadWith(readerCount(bytes.length), bytes, options);
    if (isCut) model.warnings.push('This file is incomplete, so parts of the model are missing.');
    if (model.meshCount === 0 && draft) throw new ReadProblem('None of its types is known.');
    return model;
  } catch (error) {
    if (isAbort(error)) throw error;
    if (draft && !isCut) {
      throw new ReadProblem(
        `This file can’t be shown, because it is written in ${draft}, a preliminary version of IFC.`,
        { cause: error },
      );
    }
    if (!isCut) throw error;
    throw new ReadProblem('This IFC file can’t be read: it is incomplete.', { cause: error });
  } finally {
    startIfcReader();
  }
};

function readerCount(bytes: number): number {
  // Browsers report at most 8 GB of memory, and some browsers don't report it.
  const { hardwareConcurrency, deviceMemory = 8 } = navigator as Navigator & {
    readonly deviceMemory?: number;
  };
  const fitting = READERS.find(
    ({ fromBytes, cores, memoryGb }) =>
      bytes >= fromBytes && hardwareConcurrency >= cores && deviceMemory >= memoryGb,
  );
  return fitting?.count ?? 1;
}

/**
 * Loads a file with several readers. If they fail, for example because memory is low, a single one tries
 * again.
 */
async function loadWith(
  count: number,
  bytes: Uint8Array<ArrayBuffer>,
  options: LoadOptions,
): Promise<PreparedModel> {
  const { signal, onProgress, onPart } = options;
  const { language } = buildSettings();
  const builder = new IfcModelBuilder();
  const done = Array<number>(count).fill(0);
  const workers = done.map(() => takeWorker());
  try {
    const reading = workers.map((worker, index) =>
      readFile(worker, { bytes, language, share: { index, of: count } }, signal, (batch) => {
        const part = builder.add(batch, index);
        done[index] = batch.done;
        const allDone = done.reduce((sum, count) => sum + count, 0);
        onPart?.(part, allDone / batch.total);
        onProgress?.(allDone, batch.total);
      }),
    );
    // All readers report the same end.
    const [end] = await Promise.all(reading);
    return await builder.finish(end as IfcEnd, signal);
  } catch (error) {
    builder.dispose();
    if (count === 1 || isAbort(error)) throw error;
  } finally {
    for (const worker of workers) worker.terminate();
  }
  // No parts are reported again, because a preview would show them twice.
  return loadWith(1, bytes, { ...options, onPart: undefined });
}

function takeWorker(): Worker {
  const worker = waiting ?? new IfcWorker();
  waiting = undefined;
  return worker;
}

/** Starts a reader for the next file, unless one is waiting already. */
export function startIfcReader(): void {
  waiting ??= startWaiting();
}

/**
 * Whether a file is cut off, as after an interrupted download. The library reads such files without an error.
 */
function endsInMiddle(bytes: Uint8Array): boolean {
  const text = (part: Uint8Array) => new TextDecoder('latin1').decode(part);
  // Some programs write blanks after the last line, so several kilobytes are searched.
  const start = text(bytes.subarray(0, 4096));
  const end = text(bytes.subarray(-4096));
  return /ISO-10303-21\s*;/i.test(start) && !/END-ISO-10303-21\s*;/i.test(end);
}

/**
 * Returns the version of a file that is written in a release candidate of IFC. The final version renamed types
 * such as layers of soil, which the library therefore skips.
 */
function draftVersionOf(bytes: Uint8Array): string | undefined {
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 16_384));
  return /FILE_SCHEMA\s*\(\s*\(\s*'(IFC\w+_RC\d+)'/i.exec(start)?.[1];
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
  reading: IfcReading,
  signal: AbortSignal | undefined,
  onBatch: (batch: IfcBatch) => void,
): Promise<IfcEnd> {
  return new Promise((resolve, reject) => {
    const take = (message: IfcMessage) => {
      if (message.kind === 'end') resolve(message);
      else if (message.kind === 'failure') reject(new ReadProblem(message.message));
      else if (!signal?.aborted) onBatch(message);
    };
    worker.addEventListener('message', ({ data }: MessageEvent<IfcMessage>) => {
      try {
        take(data);
      } catch (error) {
        reject(error);
      }
    });
    worker.addEventListener('error', () => reject(new ReadProblem(STOPPED)));
    signal?.addEventListener('abort', () => reject(aborted()), { once: true });
    // Several readers need a copy of the file each. Transferring a copy is three times as fast as letting
    // `postMessage` make one.
    const bytes = reading.share.of === 1 ? reading.bytes : reading.bytes.slice();
    worker.postMessage({ ...reading, bytes } satisfies IfcReading, [bytes.buffer]);
  });
}
