import { Worker } from 'node:worker_threads';
import type { Picture } from '../../../../shell/shell';
import { encodePicture } from './encodePicture';
import type { PngJob, PngReply } from './pngThread';

export interface PngEncoder {
  /** Answers a PNG file in Base64. */
  encodePng(image: Picture): Promise<string>;
}

interface PngWorker {
  readonly thread: Worker;
  readonly jobs: Map<number, { resolve(png: string): void; reject(reason: Error): void }>;
}

/** The build lays the thread's program beside the core's. */
const startThread = () => new Worker(new URL('./pngThread.js', import.meta.url));

/** Compresses on a thread of its own, which starts with the first picture and serves all later ones. */
export function createPngEncoder(start: () => Worker = startThread): PngEncoder {
  let current: PngWorker | null = null;
  let lastId = 0;

  const failPngWorker = (worker: PngWorker, reason: string) => {
    if (current === worker) current = null;
    for (const { reject } of worker.jobs.values()) reject(new Error(`png worker ${reason}`));
    worker.jobs.clear();
  };

  const startPngWorker = (): PngWorker => {
    if (current) return current;
    const worker: PngWorker = { thread: start(), jobs: new Map() };
    // It must not keep the core from ending.
    worker.thread.unref();
    worker.thread.on('message', ({ id, png, error }: PngReply) => {
      const job = worker.jobs.get(id);
      worker.jobs.delete(id);
      if (png === undefined) job?.reject(new Error(error ?? 'png worker returned no data'));
      else job?.resolve(png);
    });
    worker.thread.on('error', ({ message }) => failPngWorker(worker, `failed: ${message}`));
    worker.thread.on('exit', () => failPngWorker(worker, 'exited'));
    current = worker;
    return worker;
  };

  const encodeOnThread = ({ width, height, pixels }: Picture) =>
    new Promise<string>((resolve, reject) => {
      const { thread, jobs } = startPngWorker();
      lastId += 1;
      // A copy: what is handed over is gone here, and with it whatever else lies in the same memory.
      const copy = new Uint8Array(pixels);
      const job: PngJob = { id: lastId, width, height, pixels: copy };
      thread.postMessage(job, [copy.buffer]);
      jobs.set(job.id, { resolve, reject });
    });

  return {
    encodePng: (image) =>
      encodeOnThread(image).catch((error: unknown) => {
        console.warn('[captures] a picture is encoded without its thread:', error);
        return encodePicture(image).toString('base64');
      }),
  };
}
