import { spawn } from 'node:child_process';

/**
 * Ends a started process with everything in its process group, or, on Windows, with everything below it.
 * Returns at once. What can't be ended is left alone, and so is what has taken itself out of the group. With a program's
 * name, Windows spares a stranger that has got the number since.
 */
export function killProcessTree(
  { pid, name }: { readonly pid?: number | undefined; readonly name?: string },
  platform: NodeJS.Platform = process.platform,
): void {
  if (pid === undefined) return;
  if (platform === 'win32') {
    const args = ['/pid', String(pid), '/T', '/F', ...(name ? ['/FI', `IMAGENAME eq ${name}`] : [])];
    // Otherwise it would end with this process, before its work is done.
    spawn('taskkill', args, { stdio: 'ignore', windowsHide: true, detached: true })
      .on('error', () => {})
      .unref();
  } else if (!signal(-pid, 'SIGKILL')) signal(pid, 'SIGKILL');
}

/** A negative id stands for a process group. False when nobody was there, or nobody of ours. */
export function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, name);
  } catch {
    return false;
  }
}
