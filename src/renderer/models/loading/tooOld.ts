/** Errors of the libraries for files that are intact, but older than the versions they can read. */
const TOO_OLD = /version not supported|Legacy binary/;

export function isTooOld(error: unknown): boolean {
  return error instanceof Error && TOO_OLD.test(error.message);
}
