import { fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { Worker as Thread } from 'node:worker_threads';

/** A program that runs beside the core, in a thread or a separate process. */
export interface RunningWorker {
  post(message: unknown): void;
  onMessage(listener: (message: unknown) => void): void;
  /** Called once when the worker ends, with the error message, or null if there is none. */
  onEnd(listener: (error: string | null) => void): void;
  kill(): void;
}

/**
 * Returns the address of a worker's program. The build puts the programs listed in `scripts/builds.mjs` next
 * to the core's.
 */
export function workerProgram(name: string): URL {
  return new URL(`./${name}.js`, import.meta.url);
}

/**
 * Starts a worker in a thread. Suitable for work that can be interrupted at any step, such as calculations in
 * JavaScript.
 */
export function startThread(program: URL): RunningWorker {
  const thread = new Thread(program);
  // The thread must not keep the core from exiting.
  thread.unref();
  return {
    post: (message) => thread.postMessage(message),
    onMessage: (listener) => thread.on('message', listener),
    onEnd(listener) {
      thread.on('error', (error) => listener(error instanceof Error ? error.message : String(error)));
      thread.on('exit', () => listener(null));
    },
    kill: () => void thread.terminate(),
  };
}

/**
 * Starts a worker in a separate process. Needed for native code that may run for a long time: a thread can't
 * be stopped in such code, and would keep the core from quitting.
 */
export function startChild(program: URL): RunningWorker {
  const child = fork(fileURLToPath(program), {
    serialization: 'advanced',
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  child.unref();
  child.channel?.unref();
  // The process exits by itself when the core has ended, but only after its current work.
  const kill = () => void child.kill('SIGKILL');
  process.on('exit', kill);
  child.once('exit', () => process.off('exit', kill));
  return {
    post: (message) => void child.send(message as object), // Requests are objects.
    onMessage: (listener) => child.on('message', listener),
    onEnd(listener) {
      child.on('error', ({ message }) => listener(message));
      child.on('exit', () => listener(null));
    },
    kill,
  };
}
