import { existsSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync, type SQLInputValue, type StatementResultingChanges } from 'node:sqlite';
import { errorCodeOf } from '../../node/errorCodeOf';
import { DATABASE_OPTIONS, migrate, readPragma } from '../../node/sqlite';
import type { Owner } from '../../shared/lifecycle';
import { migrations } from './migrations';

type Values = SQLInputValue[] | [Record<string, SQLInputValue>];

/** Node's database, with types for the values and rows of each statement. */
export interface ServiceDatabase extends Omit<DatabaseSync, 'prepare'> {
  prepare<Given extends Values = Values, Row = unknown>(sql: string): Statement<Given, Row>;
}

interface Statement<Given extends Values, Row> {
  run(...values: Given): StatementResultingChanges;
  get(...values: Given): Row | undefined;
  all(...values: Given): Row[];
}

/** The database and the files that SQLite keeps beside it while it is open. */
const FILES = ['service.db', 'service.db-wal', 'service.db-shm'];
const MARK = 'service.db-is-damaged';

/**
 * Opens the database. A damaged one is moved to another folder and replaced, because otherwise nobody could
 * sign in.
 */
export function openDatabase(folder: string, owner: Owner, warn: (mishap: string) => void): ServiceDatabase {
  // Only the current user may read chats and sign-ins.
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  let database: ServiceDatabase;
  try {
    if (existsSync(join(folder, MARK))) throw new Damage('a request met damaged data');
    // SQLite would treat an empty file as a new database.
    if (statSync(join(folder, 'service.db'), { throwIfNoEntry: false })?.size === 0) {
      throw new Damage('the file is empty');
    }
    database = open(folder);
  } catch (error) {
    if (!isDamage(error)) throw error;
    const kept = putAside(folder);
    console.error(`[service] the database is damaged and is kept as ${kept}:`, error);
    warn(
      `The chats on this computer could not be read, so Dolva starts with no chats. The old data is kept as ${kept}.`,
    );
    database = open(folder);
  }
  owner.own(() => database.close());
  return database;
}

/** Whether an error means that the stored data is damaged. */
export function isDamage(error: unknown): boolean {
  return error instanceof Damage || /^SQLITE_(?:CORRUPT|NOTADB)/.test(errorCodeOf(error) ?? '');
}

/**
 * Parses JSON from the database. SQLite doesn't notice zeros in the middle of a long text, so unreadable JSON is
 * damage.
 */
export function fromStored<Value>(json: string): Value {
  try {
    return JSON.parse(json);
  } catch {
    throw new Damage('stored JSON is unreadable');
  }
}

/** Makes the next start replace the database. */
export function markDamaged(folder: string): void {
  writeFileSync(join(folder, MARK), '');
}

class Damage extends Error {}

function open(folder: string): ServiceDatabase {
  // The file is left over if the process was killed or the machine lost power. The database is then checked.
  const isDoubtful = existsSync(join(folder, 'service.db-wal'));
  const database = new DatabaseSync(join(folder, 'service.db'), DATABASE_OPTIONS) as ServiceDatabase;
  try {
    database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON');
    // Overwrites deleted texts, which would stay readable in the file otherwise.
    database.exec('PRAGMA secure_delete = ON');
    if (isDoubtful) {
      const found = readPragma(database, 'quick_check(1)');
      if (found !== 'ok') throw new Damage(String(found));
    }
    const version = Number(readPragma(database, 'user_version'));
    if (version > migrations.length) {
      throw new Error('The data of the local service was written by a newer version of Dolva.');
    }
    migrate(database, migrations);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/**
 * Empties the log of the latest changes, which still contains deleted texts. SQLite would only overwrite it
 * later.
 */
export function emptyLog(database: ServiceDatabase): void {
  database.exec('PRAGMA wal_checkpoint(TRUNCATE)');
}

function putAside(folder: string): string {
  const kept = join(folder, `damaged-${new Date().toISOString().replaceAll(':', '.')}`);
  mkdirSync(kept, { mode: 0o700 });
  for (const name of FILES) {
    if (existsSync(join(folder, name))) renameSync(join(folder, name), join(kept, name));
  }
  rmSync(join(folder, MARK), { force: true });
  return kept;
}
