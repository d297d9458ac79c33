import { spawn } from 'node:child_process';

/**
 * Kills a process and its process group, or on Windows the process and its descendants. Returns immediately.
 * Ignores processes that can't be killed or have left the group. On Windows, `name` protects another program
 * that has received the same process id since.
 */
export function killProcessTree(
  { pid, name }: { readonly pid?: number | undefined; readonly name?: string },
  platform: NodeJS.Platform = process.platform,
): void {
  if (pid === undefined) return;
  if (platform === 'win32') {
    const args = ['/pid', String(pid), '/T', '/F', ...(name ? ['/FI', `IMAGENAME eq ${name}`] : [])];
    // Detached, because it would otherwise end with this process before it has finished.
    spawn('taskkill', args, { stdio: 'ignore', windowsHide: true, detached: true })
      .on('error', () => {})
      .unref();
  } else if (!signal(-pid, 'SIGKILL')) signal(pid, 'SIGKILL');
}

/**
 * Sends a signal to a process, or to a process group if the id is negative. Returns false if there is no such
 * process or it belongs to another user.
 */
export function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, name);
  } catch {
    return false;
  }
}
