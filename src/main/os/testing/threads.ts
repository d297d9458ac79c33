import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import { build } from 'vite';

/** The program of a thread, as the app's build makes it. */
export async function buildThread(source: URL): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: { ssr: fileURLToPath(source), write: false },
  });
  if (!('output' in built)) throw new Error('The thread was not built.');
  return built.output[0].code;
}

export function startThread(program: string, workerData?: unknown): Worker {
  return new Worker(new URL(`data:text/javascript,${encodeURIComponent(program)}`), { workerData });
}
