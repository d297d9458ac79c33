import { parentPort } from 'node:worker_threads';
import { reasonOf } from '../../node/reasonOf';
import type { WorkerCalls, WorkerReply, WorkerRequest } from './WorkerClient';

/**
 * Handles the requests of a `WorkerClient`. Call it once in the worker's program. Each request starts after
 * the previous one has ended.
 */
export function answerRequests(calls: WorkerCalls): void {
  const known = new Map(Object.entries(calls));
  let last = Promise.resolve();

  const answer = async ({ id, call, args }: WorkerRequest): Promise<WorkerReply> => {
    try {
      const work = known.get(call);
      if (!work) throw new Error(`There is no call named ${call}.`);
      return { id, ok: true, result: await work(...args) };
    } catch (error) {
      return { id, ok: false, error: reasonOf(error) };
    }
  };
  const take = (request: WorkerRequest, post: (reply: WorkerReply) => void) => {
    last = last.then(async () => {
      const reply = await answer(request);
      try {
        post(reply);
      } catch (error) {
        // A result that can't be copied can't be sent.
        post({ id: request.id, ok: false, error: String(error) });
      }
    });
  };

  if (parentPort) {
    const port = parentPort;
    port.on('message', (request: WorkerRequest) => take(request, (reply) => port.postMessage(reply)));
    return;
  }
  process.on('message', (request: WorkerRequest) => take(request, (reply) => process.send?.(reply)));
  process.on('disconnect', () => process.exit());
}
