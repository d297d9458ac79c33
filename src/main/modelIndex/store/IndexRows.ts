import type { DatabaseSync, StatementSync } from 'node:sqlite';
import type { IndexDomain } from '../schema';

export type SqlValue = string | number | null;

/**
 * Writes rows of an open index. Ids that were looked up once are cached, so that a batch needs fewer queries.
 */
export class IndexRows {
  readonly #connection: DatabaseSync;
  readonly #statements = new Map<string, StatementSync>();
  readonly #eids = new Map<string, number>();
  readonly #kids = new Map<string, number>();

  constructor(connection: DatabaseSync) {
    this.#connection = connection;
  }

  run(sql: string, ...values: SqlValue[]): number {
    return Number(this.#statement(sql).run(...values).lastInsertRowid);
  }

  /** Returns null for an unknown entity. */
  eidOf(id: string): number | null {
    const known = this.#eids.get(id);
    if (known !== undefined) return known;
    const eid = this.#statement('SELECT eid FROM entities WHERE native_id = ?').get(id)?.eid;
    if (typeof eid !== 'number') return null;
    this.#eids.set(id, eid);
    return eid;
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
    const found = this.#statement('SELECT kid FROM prop_keys WHERE key = ?').get(key)?.kid;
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

  #statement(sql: string): StatementSync {
    const known = this.#statements.get(sql);
    if (known) return known;
    const statement = this.#connection.prepare(sql);
    this.#statements.set(sql, statement);
    return statement;
  }
}
