/** The parts of Node's `DatabaseSync` that are used here. `ServiceDatabase` has them too, with its own types. */
interface Database {
  readonly isTransaction: boolean;
  exec(sql: string): void;
  prepare(sql: string): { get(): object | undefined };
}

/** Options of every database. By default, Node doesn't wait for a file that another program has locked. */
export const DATABASE_OPTIONS = { timeout: 5000 };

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

/** Runs `work` in a transaction, which is rolled back if it throws. */
export function inTransaction<Result>(database: Database, work: () => Result): Result {
  // With a plain BEGIN, the first write would fail if another program had written since the first read.
  database.exec('BEGIN IMMEDIATE');
  try {
    const result = work();
    database.exec('COMMIT');
    return result;
  } catch (error) {
    // SQLite rolls back by itself after some errors, such as a full disk.
    if (database.isTransaction) database.exec('ROLLBACK');
    throw error;
  }
}

/** Returns the first value that a PRAGMA statement reports. */
export function readPragma(database: Database, pragma: string): unknown {
  return Object.values(database.prepare(`PRAGMA ${pragma}`).get() ?? {})[0];
}

/** Runs the steps that a database hasn't had yet. Their number is stored as its `user_version`. */
export function migrate(database: Database, steps: readonly string[]): void {
  const done = Number(readPragma(database, 'user_version'));
  steps.slice(done).forEach((step, index) => {
    inTransaction(database, () => {
      database.exec(step);
      database.exec(`PRAGMA user_version = ${done + index + 1}`);
    });
  });
}
