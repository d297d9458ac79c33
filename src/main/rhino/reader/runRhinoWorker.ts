import { stat } from 'node:fs/promises';
import { isRecord } from '../../../shared/isRecord';
import { WorkerClient } from '../../workers/WorkerClient';
import { startChild, workerProgram } from '../../workers/workers';
import type { RhinoFileResult } from './readRhinoFile';
import type { RhinoCalls } from './rhinoWorker';

/** The largest files take minutes; whoever waits sees how far it is, and can end it. */
const READ_MS = 30 * 60_000;
const MEBIBYTE = 1_048_576;
const LARGE = 100;
/** How the library fails that has run out of memory. */
const CRASH = /aborted|out of bounds|unreachable|runtimeerror|memory|stopped/i;

/**
 * Reads a file in a process of its own: the library holds all of it in memory, and takes its process with it
 * when that is too much. `glbPath` is where the 3D model goes, null for none.
 */
export async function runRhinoWorker(
  path: string,
  glbPath: string | null,
  progress: (message: string) => void,
  signal?: AbortSignal,
  program = workerProgram('rhinoWorker'),
): Promise<RhinoFileResult> {
  if (signal?.aborted) throw new Error('Cancelled');
  const worker = new WorkerClient<RhinoCalls>({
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
