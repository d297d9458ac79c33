import { existsSync } from 'node:fs';
import { errorCodeOf } from './errorCodeOf';

const FULL = 'The disk is full.';
const READ_ONLY = 'The disk is write-protected.';

const OF_DISK: Readonly<Record<string, string>> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  SQLITE_FULL: FULL,
  EROFS: READ_ONLY,
  SQLITE_READONLY: READ_ONLY,
  SQLITE_READONLY_DIRECTORY: READ_ONLY,
};

interface SystemError {
  readonly code?: unknown;
  readonly syscall?: unknown;
  readonly path?: unknown;
  readonly dest?: unknown;
}

/** Returns why the disk can't be written to, or null for all other errors. */
export function diskReason(error: unknown): string | null {
  if (!(error instanceof Error)) return null;
  const { code, syscall, path } = error as SystemError;
  // On a write-protected disk, Node reports a folder that it can't create as missing.
  if (code === 'ENOENT' && syscall === 'mkdir' && typeof path === 'string') {
    const parent = path.replace(/[\\/][^\\/]+[\\/]?$/, '');
    return existsSync(parent) ? READ_ONLY : null;
  }
  // Linux also uses ENOSPC when too many folders are watched.
  return syscall === 'watch' ? null : (OF_DISK[errorCodeOf(error) ?? ''] ?? null);
}

/** Returns an explanation of a system error for users, or null if the error doesn't come from the system. */
export function systemReason(error: unknown): string | null {
  const { code, syscall, path, dest } = Object(error) as SystemError;
  if (code === 'EBUSY' && typeof path === 'string') return openElsewhere(path);
  const isForbidden = (code === 'EACCES' || code === 'EPERM') && typeof path === 'string';
  // Windows doesn't allow an open file to be replaced.
  if (isForbidden && syscall === 'rename' && typeof dest === 'string' && process.platform === 'win32') {
    return openElsewhere(dest);
  }
  return isForbidden ? `Dolva has no permission for ${path}.` : diskReason(error);
}

const openElsewhere = (path: string) => `Another program has ${path} open. Close it there, then try again.`;

/** Returns the message of an error, with an explanation for users in place of system codes. */
export function reasonOf(error: unknown): string {
  return systemReason(error) ?? (error instanceof Error ? error.message : String(error));
}
