import { randomUUID } from 'node:crypto';
import { readFileSync, type Stats } from 'node:fs';
import fs from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** Reason why a file can't be used if `answersWithin` is false for its path. */
export const FILE_UNREACHABLE = 'The drive or server of this file doesn’t answer.';
export const FOLDER_UNREACHABLE = 'The drive or server of this folder doesn’t answer.';

/** Time in ms that a server may take to respond. */
const SERVER_MS = 10_000;
/** Time in ms that the server of a link may take. It is short, because the folder with the link is only shown then. */
const LINK_MS = 2000;

/**
 * Maximum number of files whose status is read at the same time. If their server stops responding, each of them
 * occupies one of the threads that Node has for all files.
 */
export const STATUS_READS = 8;

interface Query {
  /** Time of its start, from `performance.now()`. */
  readonly startedAt: number;
  readonly answer: Promise<boolean>;
}

/**
 * Pending queries, keyed by disk or by path. Each occupies one of Node's threads until the system gives up, which takes
 * minutes for an unreachable server. So there are never more than two queries for the same disk.
 */
const asked = new Map<string, Query>();

/**
 * Start of a path on a Windows server, on a drive, or in a folder where servers are usually mounted. Drive C is
 * left out, because it is local: only links on it can lead to an unreachable server.
 */
const DISK = /^(?:[\\/]{2}[^\\/]+|[abd-z]:|\/(?:Volumes|mnt|net|run\/user\/\d+\/gvfs)\/[^/]+)/i;

/** File systems of Linux that depend on a server or on another program. */
const REMOTE = /^(?:nfs|cifs|smb|fuse|9p|afs|autofs|ceph|gluster|lustre)/;

/**
 * Whether the disk or server of a path responds within this time, even if nothing exists at the path. The time
 * counts from the start of a pending query, so later calls don't wait again for a server that has just not
 * responded.
 */
export async function answersWithin(path: string, ms = SERVER_MS): Promise<boolean> {
  const disk = DISK.exec(path)?.[0] ?? remoteFolderOf(path);
  if (disk === null) return everyFolderAnswers(path, ms);
  // The pending query may wait for another server, to which a link on this disk leads.
  return (await askOnce(`disk ${disk}`, path, ms / 2)) || everyFolderAnswers(path, ms / 2);
}

/**
 * Whether the path and all folders above it respond. Each may be a link to another server. They are queried from the
 * top, so that all paths behind such a link share one query.
 */
async function everyFolderAnswers(path: string, ms: number): Promise<boolean> {
  const folder = dirname(path);
  return (folder === path || (await everyFolderAnswers(folder, ms))) && askOnce(path, path, ms);
}

function askOnce(key: string, path: string, ms: number): Promise<boolean> {
  let query = asked.get(key);
  if (!query) {
    const settle = () => {
      asked.delete(key);
      return true;
    };
    query = { startedAt: performance.now(), answer: askServer(path).then(settle, settle) };
    asked.set(key, query);
  }
  const left = Math.max(0, query.startedAt + ms - performance.now());
  return Promise.race([query.answer, wait(left, false, { ref: false })]);
}

/** Returns the status of the target of a link, or null if it doesn't exist or its server doesn't respond. */
export async function targetStatus(link: string): Promise<Stats | null> {
  // The target may be on another server, whose silence says nothing about the disk with the link.
  const responds = (await answersWithin(dirname(link))) && (await askOnce(link, link, LINK_MS));
  return responds ? fs.stat(link).catch(() => null) : null;
}

/**
 * Settles once the server of a path responds. It looks for a name that is new, because the system answers from
 * its cache for known ones, even if their server is gone.
 */
async function askServer(path: string): Promise<void> {
  const name = `.dolva-${randomUUID()}`;
  await fs
    .stat(join(path, name))
    .catch((error: NodeJS.ErrnoException) =>
      error.code === 'ENOTDIR' ? fs.stat(join(dirname(path), name)) : null,
    );
}

/** Returns the folder where Linux has mounted the server of a path, or null if there is none. */
export function remoteFolderOf(path: string): string | null {
  if (process.platform !== 'linux') return null;
  const folders = readFileSync('/proc/self/mountinfo', 'utf8')
    .split('\n')
    .flatMap((line) => {
      const [mount = '', source = ''] = line.split(' - ');
      const folder = mount
        .split(' ')[4]
        ?.replace(/\\(\d{3})/g, (_, code) => String.fromCharCode(Number(`0o${code}`)));
      return folder && REMOTE.test(source) && `${path}/`.startsWith(`${folder}/`) ? [folder] : [];
    });
  return folders.sort((a, b) => b.length - a.length)[0] ?? null;
}
