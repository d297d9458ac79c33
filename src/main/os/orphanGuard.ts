import { type ChildProcess, spawn } from 'node:child_process';
import { Socket } from 'node:net';

/**
 * Reads the active process groups, one line after each change. Its input ends when the core ends, even if the
 * core was killed. The script then asks the groups to terminate, and kills them after two seconds.
 */
const SCRIPT = `
while read -r line; do groups=$line; done
for group in $groups; do kill -s TERM -- "-$group"; done
[ -z "$groups" ] || sleep 2
for group in $groups; do kill -s KILL -- "-$group"; done`;

const groups = new Set<number>();
let guard: ChildProcess | null = null;

/**
 * Ends a process group when this process ends for any reason. On Windows, the system ends the processes that
 * this process has started, but not their children.
 */
export function guardGroup(pid: number): void {
  groups.add(pid);
  sendGroups();
}

/** Removes an ended group, because the system may reuse its id for another process. */
export function leaveGroup(pid: number): void {
  if (groups.delete(pid)) sendGroups();
}

function sendGroups(): void {
  guard ??= startGuard();
  guard.stdin?.write(`${[...groups].join(' ')}\n`);
}

function startGuard(): ChildProcess {
  // The guard has a process group of its own, so that it receives no signals from the terminal.
  const child = spawn('/bin/sh', ['-c', SCRIPT], { stdio: ['pipe', 'ignore', 'ignore'], detached: true });
  const forget = () => {
    if (guard === child) guard = null;
  };
  child.on('error', forget).on('exit', forget).unref();
  child.stdin.on('error', forget);
  if (child.stdin instanceof Socket) child.stdin.unref();
  return child;
}
