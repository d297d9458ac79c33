import { readFileSync } from 'node:fs';

/**
 * Whether a process is running. False for a zombie, which has ended but hasn't been collected by its parent.
 */
export function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
  } catch {
    return false;
  }
  try {
    return !readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') Z ');
  } catch {
    return process.platform !== 'linux';
  }
}
