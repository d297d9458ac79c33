import { mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import type { IndexChange } from '../batch';
import { INDEX_META_KEYS, MIGRATIONS, MODEL_INDEX_SCHEMA_VERSION } from '../schema';
import type { IndexApply, IndexApplyResult, IndexMeta, IndexQueryResult, IndexRead } from './calls';
import { IndexRows } from './IndexRows';
import { writeBatch } from './writeBatch';

const MAX_ROWS = 5_000_000;
const MAX_CHANGE_IDS = 5000;

/** The index of one model, open for reading and writing. */
export class IndexFile {
  readonly connection: Database.Database;
  readonly #path: string;
  readonly #rows: IndexRows;
  #reader: Database.Database | null = null;

  /**
   * Opens an index, or creates it if there is none. A file from a newer version is replaced by an empty one.
   */
  constructor(path: string) {
    mkdirSync(dirname(path), { recursive: true });
    let connection = new Database(path);
    try {
      if (versionOf(connection) > MODEL_INDEX_SCHEMA_VERSION) {
        connection.close();
        deleteIndexFile(path);
        connection = new Database(path);
      }
      for (const setting of [
        'journal_mode = WAL',
        'synchronous = NORMAL',
        'foreign_keys = OFF',
        'temp_store = MEMORY',
        'cache_size = -65536',
      ]) {
        connection.pragma(setting);
      }
      migrate(connection);
    } catch (error) {
      connection.close();
      throw error;
    }
    this.#path = path;
    this.connection = connection;
    this.#rows = new IndexRows(connection);
  }

  meta(): IndexMeta {
    const rows = this.connection.prepare('SELECT key, value FROM meta').raw().all();
    // The cast is safe, because the schema defines the types of these columns.
    return Object.fromEntries(
      (rows as [string, string | null][]).map(([key, value]) => [key, decoded(value)]),
    );
  }

  setMeta(values: IndexMeta): void {
    this.connection.transaction(() => this.#writeMeta(values))();
  }

  /** Writes batches in one transaction: either all of them or none. */
  apply({ batches, meta = {}, change }: IndexApply): IndexApplyResult {
    const seq = Number(this.meta()[INDEX_META_KEYS.seq] ?? 0) + 1;
    const write = this.connection.transaction(() => {
      let deleted = 0;
      for (const batch of batches) {
        deleted += writeBatch(this.#rows, batch, seq);
        if (batch.meta) this.#writeMeta(batch.meta);
      }
      this.#writeMeta({ ...meta, [INDEX_META_KEYS.seq]: seq });
      if (change) this.#writeChange(seq, change);
      return deleted;
    });
    try {
      const deleted = write.immediate();
      const count = (list: 'entities' | 'props') =>
        batches.reduce((sum, batch) => sum + (batch[list]?.length ?? 0), 0);
      return { seq, entities: count('entities'), props: count('props'), deleted };
    } catch (error) {
      this.#rows.forgetAll();
      throw error;
    }
  }

  /** Runs a query on a read-only connection, so that no statement can write. */
  query({ sql, params, maxRows, maxBytes = Infinity }: IndexRead): IndexQueryResult {
    this.#reader ??= openReader(this.#path);
    const statement = this.#reader.prepare(sql);
    if (!statement.reader) throw new Error('attempt to write a readonly database');
    const cap = Math.min(Math.max(maxRows, 1), MAX_ROWS);
    const rows: unknown[][] = [];
    let truncated = false;
    let bytes = 0;
    for (const row of statement.raw().iterate(...params.map(bindable))) {
      const values = row as unknown[]; // `raw` makes each row an array.
      bytes += values.reduce<number>((sum, value) => sum + sizeOf(value), 0);
      truncated = rows.length >= cap || bytes > maxBytes;
      if (truncated) break;
      rows.push(values);
    }
    return { columns: statement.columns().map(({ name }) => name), rows, truncated };
  }

  close(): void {
    this.#reader?.close();
    try {
      this.connection.pragma('wal_checkpoint(TRUNCATE)');
    } catch {
      // Changes that couldn't be merged stay in the log beside the file.
    }
    this.connection.close();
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

function versionOf(connection: Database.Database): number {
  return Number(connection.pragma('user_version', { simple: true }));
}

function migrate(connection: Database.Database): void {
  const done = versionOf(connection);
  MIGRATIONS.slice(done).forEach((step, index) => {
    connection.transaction(() => {
      connection.exec(step);
      connection.pragma(`user_version = ${done + index + 1}`);
    })();
  });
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
  typeof value === 'string' || Buffer.isBuffer(value) ? value.length : 8;

/**
 * Converts a value for SQLite. Integers become BigInt: otherwise 12 would be compared with text ids as
 * "12.0".
 */
function bindable(value: unknown): unknown {
  if (typeof value === 'boolean') return Number(value);
  if (typeof value === 'number' && Number.isSafeInteger(value)) return BigInt(value);
  return value ?? null;
}

function openReader(path: string): Database.Database {
  const reader = new Database(path, { readonly: true });
  // SQLite's own function changes only the letters A to Z, so "öffnung" would not be found in "Öffnung".
  reader.function('lower', { deterministic: true }, (value) =>
    value === null ? null : String(value).toLowerCase(),
  );
  return reader;
}
