import type { Database, Statement } from 'better-sqlite3';
import type { IndexDomain } from '../schema';

export type SqlValue = string | number | null;

/**
 * Writes rows of an open index. Ids that were looked up once are cached, so that a batch needs fewer queries.
 */
export class IndexRows {
  readonly #connection: Database;
  readonly #statements = new Map<string, Statement<SqlValue[]>>();
  readonly #eids = new Map<string, number>();
  readonly #kids = new Map<string, number>();

  constructor(connection: Database) {
    this.#connection = connection;
  }

  run(sql: string, ...values: SqlValue[]): number {
    return Number(this.#statement(sql).run(...values).lastInsertRowid);
  }

  /** Returns null for an unknown entity. */
  eidOf(id: string): number | null {
    const known = this.#eids.get(id);
    if (known !== undefined) return known;
    const found = this.#statement('SELECT eid FROM entities WHERE native_id = ?').pluck().get(id);
    if (typeof found !== 'number') return null;
    this.#eids.set(id, found);
    return found;
  }

  /**
   * Returns the `eid` of an entity. Inserts a placeholder if a row refers to an entity that hasn't been
   * written yet.
   */
  eidFor(id: string, domain: IndexDomain, seq: number): number {
    const known = this.eidOf(id);
    if (known !== null) return known;
    const sql = `INSERT INTO entities (native_id, kind, domain, seq) VALUES (?, 'other', ?, ?)`;
    const eid = this.run(sql, id, domain, seq);
    this.#eids.set(id, eid);
    return eid;
  }

  kidFor(key: string): number {
    const known = this.#kids.get(key);
    if (known !== undefined) return known;
    const found = this.#statement('SELECT kid FROM prop_keys WHERE key = ?').pluck().get(key);
    const kid =
      typeof found === 'number'
        ? found
        : this.run('INSERT INTO prop_keys (key, name) VALUES (?, ?)', key, key);
    this.#kids.set(key, kid);
    return kid;
  }

  remember(id: string, eid: number): void {
    this.#eids.set(id, eid);
  }

  forget(id: string): void {
    this.#eids.delete(id);
  }

  /** Clears the cache after a rollback, because it may have ids of rows that no longer exist. */
  forgetAll(): void {
    this.#eids.clear();
    this.#kids.clear();
  }

  #statement(sql: string): Statement<SqlValue[]> {
    const known = this.#statements.get(sql);
    if (known) return known;
    const statement = this.#connection.prepare<SqlValue[]>(sql);
    this.#statements.set(sql, statement);
    return statement;
  }
}
