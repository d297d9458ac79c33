import type { Database, Statement } from 'better-sqlite3';
import type { IndexDomain } from '../schema';

export type SqlValue = string | number | null;

/**
 * The rows of one open index, for writing. What was looked up once is remembered, so that a batch asks for
 * nothing that is known.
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

  /** Null for an entity that the index doesn't know. */
  eidOf(id: string): number | null {
    const known = this.#eids.get(id);
    if (known !== undefined) return known;
    const found = this.#statement('SELECT eid FROM entities WHERE native_id = ?').pluck().get(id);
    if (typeof found !== 'number') return null;
    this.#eids.set(id, found);
    return found;
  }

  /** Where a row speaks of an entity that nobody has told about yet, a placeholder keeps its place. */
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

  /** After a rollback: rows that were remembered may never have been. */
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
