import fs from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

interface Query {
  /** Time of its start, from `performance.now()`. */
  readonly startedAt: number;
  readonly answer: Promise<boolean>;
}

/**
 * Pending queries, keyed by disk. Each occupies one of Node's few threads until the system gives up, which
 * takes minutes for an unreachable server. So there is never more than one query for the same disk.
 */
const asked = new Map<string, Query>();

/** Start of a path on a Windows server, on a drive, or in a folder where servers are usually mounted. */
const DISK = /^(?:[\\/]{2}[^\\/]+|[a-z]:|\/(?:Volumes|mnt|net)\/[^/]+)/i;

/**
 * Whether the disk or server of a path responds within this time, even if nothing exists at the path. The time
 * counts from the start of a pending query, so later calls don't wait again for a server that has just not
 * responded.
 */
export function answersWithin(path: string, ms: number): Promise<boolean> {
  const disk = DISK.exec(path)?.[0] ?? path;
  let query = asked.get(disk);
  if (!query) {
    const settle = () => {
      asked.delete(disk);
      return true;
    };
    query = { startedAt: performance.now(), answer: fs.stat(path).then(settle, settle) };
    asked.set(disk, query);
  }
  const left = Math.max(0, query.startedAt + ms - performance.now());
  return Promise.race([query.answer, wait(left, false, { ref: false })]);
}
