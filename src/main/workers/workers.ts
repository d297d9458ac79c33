import { fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { Worker as Thread } from 'node:worker_threads';

/** A program of ours that works beside the core, as a thread or as a process of its own. */
export interface RunningWorker {
  post(message: unknown): void;
  onMessage(listener: (message: unknown) => void): void;
  /** Told once: why it ended, or null when it just did. */
  onEnd(listener: (error: string | null) => void): void;
  kill(): void;
}

/** The build lays the programs of `scripts/builds.mjs` beside the core's. */
export function workerProgram(name: string): URL {
  return new URL(`./${name}.js`, import.meta.url);
}

/** For work that can be interrupted between any two of its steps, such as plain computing. */
export function startThread(program: URL): RunningWorker {
  const thread = new Thread(program);
  // It must not keep the core from ending.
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

/** For native code that may run for long: inside it a thread can't be ended, and keeps the core from quitting. */
export function startChild(program: URL): RunningWorker {
  const child = fork(fileURLToPath(program), {
    serialization: 'advanced',
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  child.unref();
  child.channel?.unref();
  // It goes by itself with the core, but only once it has ended what it is at.
  const kill = () => void child.kill('SIGKILL');
  process.on('exit', kill);
  child.once('exit', () => process.off('exit', kill));
  return {
    post: (message) => void child.send(message as object), // An object, as the requests are.
    onMessage: (listener) => child.on('message', listener),
    onEnd(listener) {
      child.on('error', ({ message }) => listener(message));
      child.on('exit', () => listener(null));
    },
    kill,
  };
}
