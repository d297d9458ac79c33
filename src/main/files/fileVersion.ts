import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { NO_FILE } from '../../shared/records/fileTools';

/** Size and modification time of a file, which change whenever a program saves it. */
export interface FileState {
  readonly size: number;
  readonly mtimeMs: number;
}

/** Returns null if the file can't be read. */
export async function fileStateOf(path: string): Promise<FileState | null> {
  const status = await stat(path).catch(() => null);
  return status && { size: status.size, mtimeMs: status.mtimeMs };
}

/** Returns false if either state is unknown. */
export const isSameFile = (
  a: { readonly [Field in keyof FileState]: number | null } | null | undefined,
  b: FileState | null | undefined,
): boolean => Boolean(a && b && a.size === b.size && a.mtimeMs === b.mtimeMs);

/** Returns a text that changes whenever the content of the file is written. */
export function versionOf(status: FileState | null): string {
  return status ? `${status.mtimeMs}|${status.size}` : NO_FILE;
}

/** Maximum time in ms since the last change of a file that another program may still be writing. */
const RECENT_MS = 5000;
/** Time in ms without a change after which a file counts as complete. */
const QUIET_MS = 1000;
/** Maximum time in ms to wait until a file is complete. */
const MAX_WAIT_MS = 10_000;
const POLL_MS = 100;

const MAX_OWN_VERSIONS = 1000;
/** Latest versions that the agent's file tools have written. Such a file is complete at once. */
const ownVersions = new Set<string>();

export function noteOwnVersion(version: string): void {
  ownVersions.delete(version);
  ownVersions.add(version);
  for (const oldest of ownVersions) {
    if (ownVersions.size <= MAX_OWN_VERSIONS) break;
    ownVersions.delete(oldest);
  }
}

/** Whether another program has just changed the file, and may still be writing it. */
export function mayBeIncomplete(status: FileState): boolean {
  // A wrong clock may have dated the file far into the future.
  return Math.abs(Date.now() - status.mtimeMs) < RECENT_MS && !ownVersions.has(versionOf(status));
}

/**
 * Returns the status of a file once no other program is writing it any more. Returns null if the file doesn't
 * exist, and 'busy' if it is still being written after 10 s.
 */
export async function completeStatus(path: string): Promise<Stats | null | 'busy'> {
  const read = () => stat(path).catch(() => null);
  const start = performance.now();
  let status = await read();
  if (!status?.isFile() || !mayBeIncomplete(status)) return status;
  let changed = start;
  while (performance.now() - changed < QUIET_MS) {
    if (performance.now() - start > MAX_WAIT_MS) return 'busy';
    await wait(POLL_MS);
    const next = await read();
    if (versionOf(next) !== versionOf(status)) changed = performance.now();
    status = next;
  }
  return status;
}
