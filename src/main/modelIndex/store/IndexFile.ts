import { mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync, type SQLInputValue, type SQLOutputValue, type StatementSync } from 'node:sqlite';
import { errorCodeOf } from '../../../node/errorCodeOf';
import { DATABASE_OPTIONS, inTransaction, migrate, readPragma } from '../../../node/sqlite';
import type { IndexChange } from '../batch';
import { INDEX_META_KEYS, MIGRATIONS, MODEL_INDEX_SCHEMA_VERSION } from '../schema';
import type { IndexApply, IndexApplyResult, IndexMeta, IndexQuery, IndexQueryResult } from './calls';
import { IndexRows } from './IndexRows';
import { addLike, needsOwnLike } from './like';
import { writeBatch } from './writeBatch';

const MAX_ROWS = 5_000_000;
const MAX_CHANGE_IDS = 5000;

/** The index of one model, open for reading and writing. */
export class IndexFile {
  readonly connection: DatabaseSync;
  readonly #path: string;
  readonly #rows: IndexRows;
  /** Read-only connections, by whether `addLike` has replaced their LIKE. */
  readonly #readers = new Map<boolean, DatabaseSync>();

  /**
   * Opens an index, or creates it if there is none. A file from a newer version is replaced by an empty one.
   */
  constructor(path: string) {
    mkdirSync(dirname(path), { recursive: true });
    let connection = new DatabaseSync(path, DATABASE_OPTIONS);
    try {
      if (Number(readPragma(connection, 'user_version')) > MODEL_INDEX_SCHEMA_VERSION) {
        connection.close();
        deleteIndexFile(path);
        connection = new DatabaseSync(path, DATABASE_OPTIONS);
      }
      connection.exec(`
        PRAGMA journal_mode = WAL;
        PRAGMA synchronous = NORMAL;
        PRAGMA foreign_keys = OFF;
        PRAGMA temp_store = MEMORY;
        PRAGMA cache_size = -65536;
      `);
      migrate(connection, MIGRATIONS);
    } catch (error) {
      if (connection.isOpen) connection.close();
      throw error;
    }
    this.#path = path;
    this.connection = connection;
    this.#rows = new IndexRows(connection);
  }

  meta(): IndexMeta {
    const rows = this.connection.prepare('SELECT key, value FROM meta').all();
    // The casts are safe, because the schema defines the types of these columns.
    return Object.fromEntries(rows.map(({ key, value }) => [key as string, decoded(value as string | null)]));
  }

  setMeta(values: IndexMeta): void {
    inTransaction(this.connection, () => this.#writeMeta(values));
  }

  /** Writes batches in one transaction: either all of them or none. */
  apply({ batches, meta = {}, change }: IndexApply): IndexApplyResult {
    const seq = Number(this.meta()[INDEX_META_KEYS.seq] ?? 0) + 1;
    const write = () => {
      let deleted = 0;
      for (const batch of batches) {
        deleted += writeBatch(this.#rows, batch, seq);
        if (batch.meta) this.#writeMeta(batch.meta);
      }
      this.#writeMeta({ ...meta, [INDEX_META_KEYS.seq]: seq });
      if (change) this.#writeChange(seq, change);
      return deleted;
    };
    try {
      const deleted = inTransaction(this.connection, write);
      const count = (list: 'entities' | 'props') =>
        batches.reduce((sum, batch) => sum + (batch[list]?.length ?? 0), 0);
      return { seq, entities: count('entities'), props: count('props'), deleted };
    } catch (error) {
      this.#rows.forgetAll();
      throw error;
    }
  }

  /** Runs a query on a read-only connection, so that no statement can write. */
  query({ sql, params = [], maxRows = 500, maxBytes = Infinity }: IndexQuery): IndexQueryResult {
    const statement = this.#readerFor(sql, params).prepare(sql);
    const columns = statement.columns().map(({ name }) => name);
    if (columns.length === 0) throw new Error('attempt to write a readonly database');
    // Otherwise, reading an integer above 2^53 would throw.
    statement.setReadBigInts(true);
    statement.setReturnArrays(true);
    const values = params.map(bindable);
    if (!isComplete(statement, values)) {
      throw new Error('`params` needs exactly one value for each ? in the statement');
    }
    const cap = Math.min(Math.max(maxRows, 1), MAX_ROWS);
    const rows: unknown[][] = [];
    let truncated = false;
    let bytes = 0;
    for (const row of statement.iterate(...values)) {
      // The types don't know about `setReturnArrays`.
      const cells = (row as unknown as SQLOutputValue[]).map((cell) =>
        typeof cell === 'bigint' ? Number(cell) : cell,
      );
      bytes += cells.reduce<number>((sum, cell) => sum + sizeOf(cell), 0);
      truncated = rows.length >= cap || bytes > maxBytes;
      if (truncated) break;
      rows.push(cells);
    }
    return { columns, rows, truncated };
  }

  close(): void {
    for (const reader of this.#readers.values()) reader.close();
    try {
      this.connection.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    } catch {
      // Changes that couldn't be merged stay in the log beside the file.
    }
    this.connection.close();
  }

  #readerFor(sql: string, params: readonly unknown[]): DatabaseSync {
    const hasOwnLike = needsOwnLike(sql, params);
    const known = this.#readers.get(hasOwnLike);
    if (known) return known;
    const reader = openReader(this.#path);
    if (hasOwnLike) addLike(reader);
    this.#readers.set(hasOwnLike, reader);
    return reader;
  }

  #writeMeta(values: IndexMeta): void {
    const sql =
      'INSERT INTO meta (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value';
    for (const [key, value] of Object.entries(values))
      this.#rows.run(sql, key, JSON.stringify(value) ?? null);
  }

  #writeChange(seq: number, { revision, source, added, modified, deleted, ids }: IndexChange): void {
    const sql =
      'INSERT INTO changes (seq, revision, at, source, added, modified, deleted, ids) VALUES (?, ?, ?, ?, ?, ?, ?, ?)';
    const first = JSON.stringify(ids.slice(0, MAX_CHANGE_IDS));
    this.#rows.run(sql, seq, revision, new Date().toISOString(), source, added, modified, deleted, first);
  }
}

/** Deletes an index with the files that SQLite keeps beside it. */
export function deleteIndexFile(path: string): void {
  for (const end of ['', '-wal', '-shm']) rmSync(`${path}${end}`, { force: true });
}

function decoded(value: string | null): unknown {
  if (value === null) return null;
  try {
    return JSON.parse(value);
  } catch {
    return value;
  }
}

const sizeOf = (value: unknown): number =>
  typeof value === 'string' || value instanceof Uint8Array ? value.length : 8;

/**
 * Converts a value for SQLite. Integers become BigInt: otherwise 12 would be compared with text ids as
 * "12.0".
 */
function bindable(value: unknown): SQLInputValue {
  if (typeof value === 'boolean') return Number(value);
  if (typeof value === 'number') return Number.isSafeInteger(value) ? BigInt(value) : value;
  if (typeof value === 'string') return value;
  if (value === null || value === undefined) return null;
  throw new Error('`params` can only have texts, numbers, booleans and null');
}

/**
 * Whether there is a value for each placeholder and no other. SQLite sets the rest to NULL, so the query would
 * find nothing.
 */
function isComplete(statement: StatementSync, values: readonly SQLInputValue[]): boolean {
  // Only a statement without placeholders stays the same when their values are filled in.
  if (values.length === 0) return statement.expandedSQL === statement.sourceSQL;
  return accepts(statement, values) && !accepts(statement, [...values, null]);
}

function accepts(statement: StatementSync, values: readonly SQLInputValue[]): boolean {
  try {
    // Sets the values, but doesn't run the statement yet.
    statement.iterate(...values);
    return true;
  } catch (error) {
    if (errorCodeOf(error) === 'SQLITE_RANGE') return false;
    throw error;
  }
}

function openReader(path: string): DatabaseSync {
  const reader = new DatabaseSync(path, { ...DATABASE_OPTIONS, readOnly: true });
  // SQLite's own function changes only the letters A to Z, so "öffnung" would not be found in "Öffnung".
  reader.function('lower', { deterministic: true, useBigIntArguments: true }, (value) =>
    // The small form of the Turkish "İ" is "i" with an additional dot.
    value === null ? null : String(value).toLowerCase().replaceAll('i\u0307', 'i'),
  );
  // Lists the words of the full-text index, which alone can only find whole words and their beginnings.
  reader.exec("CREATE VIRTUAL TABLE temp.search_words USING fts5vocab('main', 'search', 'row')");
  return reader;
}
