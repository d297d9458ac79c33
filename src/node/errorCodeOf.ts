/** SQLite's names for the errors that the app recognises. */
const ERROR_NAMES: Readonly<Record<number, string>> = {
  8: 'SQLITE_READONLY',
  11: 'SQLITE_CORRUPT',
  13: 'SQLITE_FULL',
  25: 'SQLITE_RANGE',
  26: 'SQLITE_NOTADB',
  267: 'SQLITE_CORRUPT_VTAB',
  523: 'SQLITE_CORRUPT_SEQUENCE',
  779: 'SQLITE_CORRUPT_INDEX',
  1032: 'SQLITE_READONLY_DBMOVED',
  1544: 'SQLITE_READONLY_DIRECTORY',
  4874: 'SQLITE_IOERR_SHMSIZE',
};

/**
 * Returns the code of a system error, or null if there is none. Node gives all errors of SQLite the same code,
 * so their own name is returned, such as `SQLITE_FULL`.
 */
export function errorCodeOf(error: unknown): string | null {
  const { code, errcode } = Object(error) as { readonly code?: unknown; readonly errcode?: unknown };
  if (code === 'ERR_SQLITE_ERROR') return ERROR_NAMES[Number(errcode)] ?? code;
  return typeof code === 'string' ? code : null;
}
