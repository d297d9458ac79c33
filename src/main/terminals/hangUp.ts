import { spawnSync } from 'node:child_process';
import { killProcessTree, signal } from '../os/processTree';
import type { Terminal } from './Terminal';

const GOODBYE_MS = 1500;

/**
 * Ends all processes on these terminals, including background jobs. They are first notified that their
 * terminal has closed, so that an editor can save its work, and killed 1.5 seconds later.
 */
export function hangUp(terminals: readonly Terminal[], platform: NodeJS.Platform): void {
  if (terminals.length === 0) return;
  if (platform === 'win32') {
    for (const { pty } of terminals) {
      killProcessTree(pty, platform);
      pty.kill();
    }
    return;
  }
  const processes = processesOn(terminals);
  for (const pid of processes) signal(pid, 'SIGHUP');
  const finish = () => {
    clearTimeout(patience);
    process.off('exit', finish);
    for (const pid of processes) signal(pid, 'SIGKILL');
  };
  const patience = setTimeout(finish, GOODBYE_MS);
  process.on('exit', finish);
}

/**
 * Returns the processes on the terminals. Synchronous, because processes lose their terminal when its shell
 * ends.
 */
function processesOn(terminals: readonly Terminal[]): ReadonlySet<number> {
  const devices = terminals.map(({ device }) => device).join(',');
  const { stdout } = spawnSync('ps', ['-o', 'pid=', '-t', devices], { encoding: 'utf8' });
  return new Set([...terminals.map(({ pty }) => pty.pid), ...(stdout?.match(/\d+/g) ?? []).map(Number)]);
}
