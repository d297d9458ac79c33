import { parentPort } from 'node:worker_threads';
import type { Picture } from '../../../../shell/shell';
import { encodePicture } from './encodePicture';

export interface PngJob extends Picture {
  readonly id: number;
}

export interface PngReply {
  readonly id: number;
  /** The file in Base64. */
  readonly png?: string;
  readonly error?: string;
}

parentPort?.on('message', (job: PngJob) => parentPort?.postMessage(answer(job)));

function answer(job: PngJob): PngReply {
  try {
    return { id: job.id, png: encodePicture(job).toString('base64') };
  } catch (error) {
    return { id: job.id, error: error instanceof Error ? error.message : String(error) };
  }
}
