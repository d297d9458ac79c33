import { execFileSync, spawn } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';

/**
 * The variable whose value a process hands on to everything it starts. Processes that left their group, or
 * lost their parent, are found by it.
 */
export const PROCESS_MARK = 'DOLVA_PROCESS_MARK';

export interface ProcessTree {
  /** Of the process at its top, which leads a process group of its own. */
  readonly pid?: number | undefined;
  /** What the top process was given as `PROCESS_MARK`. */
  readonly mark?: string;
}

/** Returns at once. Whatever can't be ended is left alone. */
export function killProcessTree(
  { pid, mark }: ProcessTree,
  platform: NodeJS.Platform = process.platform,
): void {
  if (platform === 'win32') {
    if (pid !== undefined) runTaskkill(pid);
    return;
  }
  if (pid !== undefined && !kill(-pid)) kill(pid);
  if (mark !== undefined) processesMarked(mark, platform).forEach(kill);
}

function runTaskkill(pid: number): void {
  spawn('taskkill', ['/pid', String(pid), '/T', '/F'], { stdio: 'ignore', windowsHide: true })
    .on('error', () => {})
    .unref();
}

function kill(pid: number): boolean {
  try {
    return process.kill(pid, 'SIGKILL');
  } catch {
    return false;
  }
}

function processesMarked(mark: string, platform: NodeJS.Platform): readonly number[] {
  const entry = `${PROCESS_MARK}=${mark}`;
  try {
    return platform === 'linux' ? markedInProc(entry) : markedInList(entry);
  } catch (error) {
    console.warn('[processes] could not look for what a program left running:', error);
    return [];
  }
}

function markedInProc(entry: string): number[] {
  const pids = readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  return pids.map(Number).filter((pid) => {
    try {
      return readFileSync(`/proc/${pid}/environ`).includes(entry);
    } catch {
      // It has ended, or it belongs to somebody else.
      return false;
    }
  });
}

/** macOS hides the environment of its own programs, so of those only the process group is ended. */
function markedInList(entry: string): number[] {
  const list = execFileSync('ps', ['-A', '-E', '-ww', '-o', 'pid=,command='], {
    encoding: 'utf8',
    maxBuffer: 64 * 1024 * 1024,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const lines = list.split('\n').filter((line) => line.includes(entry));
  return lines.map((line) => Number.parseInt(line, 10));
}
