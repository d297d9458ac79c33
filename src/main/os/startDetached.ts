import { spawn } from 'node:child_process';

/**
 * Starts a program that outlives this app, so nothing of ours may hang on it. Null once it runs, else why it
 * could not start.
 */
export function startDetached(program: string, args: readonly string[]): Promise<string | null> {
  return new Promise((settle) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore' });
    child.once('spawn', () => settle(null));
    child.once('error', (error) => settle(error.message));
    child.unref();
  });
}
