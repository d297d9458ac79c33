/** The parts of Node's `DatabaseSync` that are used here. `ServiceDatabase` has them too, with its own types. */
interface Database {
  readonly isTransaction: boolean;
  exec(sql: string): void;
  prepare(sql: string): { get(): object | undefined };
}

/** Options of every database. By default, Node doesn't wait for a file that another program has locked. */
export const DATABASE_OPTIONS = { timeout: 5000 };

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
