import { type ChildProcess, spawn } from 'node:child_process';

const startCaffeinate = () => spawn('caffeinate', ['-i', '-w', String(process.pid)], { stdio: 'ignore' });

/** Returns a function that prevents a Mac from going to sleep while agents are running. */
export function createKeepAwake(
  platform: NodeJS.Platform,
  start: () => ChildProcess = startCaffeinate,
): (isNeeded: boolean) => void {
  let program: ChildProcess | null = null;
  return (isNeeded) => {
    if (platform !== 'darwin' || isNeeded === (program !== null)) return;
    if (isNeeded) {
      program = start();
      program.on('error', (error) => console.warn('[runs] this Mac may go to sleep:', error.message));
      program.unref();
    } else {
      program?.kill();
      program = null;
    }
  };
}
