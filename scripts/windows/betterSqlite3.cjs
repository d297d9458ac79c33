// Replaces the package `better-sqlite3` under Wine, because its Windows binaries aren't in the npm registry
// and compiling them requires Microsoft's compiler. Implements the functions that the app uses, based on
// Node's built-in SQLite.
const { DatabaseSync } = require('node:sqlite');

const ERROR_NAMES = {
  1: 'ERROR',
  5: 'BUSY',
  8: 'READONLY',
  10: 'IOERR',
  11: 'CORRUPT',
  13: 'FULL',
  14: 'CANTOPEN',
  19: 'CONSTRAINT',
  26: 'NOTADB',
};

class SqliteError extends Error {
  constructor(message, code) {
    super(message);
    this.name = 'SqliteError';
    this.code = code;
  }
}

function withItsErrors(action) {
  try {
    return action();
  } catch (error) {
    if (error?.code !== 'ERR_SQLITE_ERROR') throw error;
    throw new SqliteError(error.message, `SQLITE_${ERROR_NAMES[error.errcode & 255] ?? 'ERROR'}`);
  }
}

/** Converts blobs to buffers, as the original package returns them. */
const asValue = (value) => (value instanceof Uint8Array ? Buffer.from(value) : value);

class Statement {
  #statement;
  #rows = 'record';

  constructor(database, sql) {
    this.database = database;
    this.source = sql;
    this.#statement = withItsErrors(() => database.connection.prepare(sql));
    this.#statement.setAllowUnknownNamedParameters(true);
    this.reader = this.#statement.columns().length > 0;
  }

  raw(isOn = true) {
    return this.#give(isOn ? 'list' : 'record');
  }

  pluck(isOn = true) {
    return this.#give(isOn ? 'first' : 'record');
  }

  columns() {
    return this.#statement.columns();
  }

  run(...values) {
    const { changes, lastInsertRowid } = this.#call('run', values);
    return { changes: Number(changes), lastInsertRowid: Number(lastInsertRowid) };
  }

  get(...values) {
    return this.#shaped(this.#call('get', values));
  }

  all(...values) {
    return this.#call('all', values).map((row) => this.#shaped(row));
  }

  *iterate(...values) {
    const rows = this.#call('iterate', values);
    for (let next = rows.next(); !next.done; next = withItsErrors(() => rows.next())) {
      yield this.#shaped(next.value);
    }
  }

  #give(rows) {
    this.#rows = rows;
    this.#statement.setReturnArrays(rows !== 'record');
    return this;
  }

  #call(method, values) {
    const flat = values.length === 1 && Array.isArray(values[0]) ? values[0] : values;
    return withItsErrors(() => this.#statement[method](...flat));
  }

  #shaped(row) {
    if (row === undefined) return undefined;
    if (this.#rows === 'first') return asValue(row[0]);
    if (this.#rows === 'list') return row.map(asValue);
    return Object.fromEntries(Object.entries(row).map(([name, value]) => [name, asValue(value)]));
  }
}

class Database {
  open = true;

  constructor(path, { readonly: readOnly = false, timeout = 5000 } = {}) {
    this.name = path;
    this.connection = withItsErrors(() => new DatabaseSync(path, { readOnly, timeout }));
  }

  get inTransaction() {
    return this.connection.isTransaction;
  }

  prepare(sql) {
    return new Statement(this, sql);
  }

  exec(sql) {
    withItsErrors(() => this.connection.exec(sql));
    return this;
  }

  function(name, options, work) {
    this.connection.function(name, options, work);
    return this;
  }

  pragma(sql, { simple = false } = {}) {
    const statement = this.prepare(`PRAGMA ${sql}`);
    return simple ? statement.pluck().get() : statement.all();
  }

  /**
   * Returns a function that runs `work` in a transaction. Inside another transaction, it uses a savepoint.
   */
  transaction(work) {
    const beginningWith =
      (begin) =>
      (...args) => {
        const isNested = this.inTransaction;
        this.exec(isNested ? 'SAVEPOINT nested' : begin);
        try {
          const result = work(...args);
          this.exec(isNested ? 'RELEASE nested' : 'COMMIT');
          return result;
        } catch (error) {
          // SQLite rolls back the transaction itself after some errors.
          if (this.inTransaction) this.exec(isNested ? 'ROLLBACK TO nested; RELEASE nested' : 'ROLLBACK');
          throw error;
        }
      };
    return Object.assign(beginningWith('BEGIN'), { immediate: beginningWith('BEGIN IMMEDIATE') });
  }

  close() {
    if (this.open) this.connection.close();
    this.open = false;
    return this;
  }
}

module.exports = Database;
module.exports.SqliteError = SqliteError;
