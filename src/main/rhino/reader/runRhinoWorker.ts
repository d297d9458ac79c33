import { stat } from 'node:fs/promises';
import { isRecord } from '../../../shared/isRecord';
import { WorkerClient } from '../../workers/WorkerClient';
import { startChild, workerProgram } from '../../workers/workers';
import type { RhinoFileResult } from './readRhinoFile';
import type { RhinoReaderCalls } from './rhinoWorker';

/**
 * Maximum time in ms to read a file. The largest files take minutes, but the user sees the progress and can
 * cancel.
 */
const READ_MS = 30 * 60_000;
const MEBIBYTE = 1_048_576;
const LARGE = 100;
/** Matches the errors with which the library fails when it runs out of memory. */
const CRASH = /aborted|out of bounds|unreachable|runtimeerror|memory|stopped/i;

/**
 * Reads a file in a separate process, because the library holds the whole file in memory and crashes its
 * process if that is too much. The 3D model is written to `glbPath`, unless that is null.
 */
export async function runRhinoWorker(
  path: string,
  glbPath: string | null,
  progress: (message: string) => void,
  signal?: AbortSignal,
  program = workerProgram('rhinoWorker'),
): Promise<RhinoFileResult> {
  if (signal?.aborted) throw new Error('Cancelled');
  const worker = new WorkerClient<RhinoReaderCalls>({
    name: 'The Rhino file reader',
    start() {
      const child = startChild(program);
      child.onMessage((message) => {
        if (isRecord(message) && typeof message.progress === 'string') progress(message.progress);
      });
      return child;
    },
  });
  const cancel = () => worker.kill(new Error('Cancelled'));
  signal?.addEventListener('abort', cancel);
  try {
    return await worker.request('read', [path, glbPath], READ_MS);
  } catch (error) {
    throw signal?.aborted ? error : await explained(error, path);
  } finally {
    signal?.removeEventListener('abort', cancel);
    worker.kill();
  }
}

async function explained(error: unknown, path: string): Promise<unknown> {
  const message = error instanceof Error ? error.message : String(error);
  const size = await stat(path).then(
    (file) => Math.round(file.size / MEBIBYTE),
    () => 0,
  );
  const isTooLarge = size >= LARGE && (CRASH.test(message) || message === 'not a readable Rhino file');
  if (!isTooLarge) return error;
  return new Error(
    `the file is ${size} MB, more than the built-in reader can hold in memory. Open it in Rhino: Dolva then reads it from there.`,
  );
}
