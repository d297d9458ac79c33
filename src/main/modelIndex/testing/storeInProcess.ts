import type { WorkerReply, WorkerRequest } from '../../workers/WorkerClient';
import { IndexStore } from '../store/IndexStore';
import { openIndexFiles } from '../store/indexFiles';

/** Creates the real store without its separate process, which takes a moment to start. */
export function storeInProcess(): IndexStore {
  return new IndexStore(() => {
    const files = openIndexFiles();
    const calls = new Map<string, (...args: never[]) => unknown>(Object.entries(files));
    let tell = (_reply: WorkerReply) => {};
    const answer = ({ id, call, args }: WorkerRequest) => {
      try {
        // The cast is safe, because the client's types ensure matching arguments.
        tell({ id, ok: true, result: calls.get(call)?.(...(args as never[])) });
      } catch (error) {
        tell({ id, ok: false, error: error instanceof Error ? error.message : String(error) });
      }
    };
    return {
      // The cast is safe, because the client sends nothing else.
      post: (message) => void setImmediate(answer, structuredClone(message) as WorkerRequest),
      onMessage: (listener) => {
        tell = listener;
      },
      onEnd: () => {},
      kill: () => files.closeAll(),
    };
  });
}
