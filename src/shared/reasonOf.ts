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

/** Null unless the disk takes nothing more. */
export function diskReason(error: unknown): string | null {
  if (!(error instanceof Error)) return null;
  const { code, syscall } = error as Error & { readonly code?: unknown; readonly syscall?: unknown };
  // Linux says the same when too many folders are watched.
  return typeof code === 'string' && syscall !== 'watch' ? (OF_DISK[code] ?? null) : null;
}

/** What an error says, in words for people where the system has only a code. */
export function reasonOf(error: unknown): string {
  return diskReason(error) ?? (error instanceof Error ? error.message : String(error));
}
