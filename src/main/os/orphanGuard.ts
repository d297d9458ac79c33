import { type ChildProcess, spawn } from 'node:child_process';
import { Socket } from 'node:net';

/**
 * Reads the groups that live, a line at each change. Its input ends with the core, also when that was killed;
 * then it asks them to end, and insists after two seconds.
 */
const SCRIPT = `
while read -r line; do groups=$line; done
for group in $groups; do kill -s TERM -- "-$group"; done
[ -z "$groups" ] || sleep 2
for group in $groups; do kill -s KILL -- "-$group"; done`;

const groups = new Set<number>();
let guard: ChildProcess | null = null;

/**
 * Has a process group end with this process, however that ends. On Windows the system itself ends the processes that this
 * one started, though not what those have started in turn.
 */
export function guardGroup(pid: number): void {
  groups.add(pid);
  tell();
}

/** Before the system may give the number to a stranger. */
export function leaveGroup(pid: number): void {
  if (groups.delete(pid)) tell();
}

function tell(): void {
  guard ??= startGuard();
  guard.stdin?.write(`${[...groups].join(' ')}\n`);
}

function startGuard(): ChildProcess {
  // In a group of its own, which no signal from the terminal reaches.
  const child = spawn('/bin/sh', ['-c', SCRIPT], { stdio: ['pipe', 'ignore', 'ignore'], detached: true });
  const forget = () => {
    if (guard === child) guard = null;
  };
  child.on('error', forget).on('exit', forget).unref();
  child.stdin.on('error', forget);
  if (child.stdin instanceof Socket) child.stdin.unref();
  return child;
}
