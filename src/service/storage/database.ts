import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Owner } from '../../shared/lifecycle';
import { migrations } from './migrations';

export type ServiceDatabase = Database.Database;

export function openDatabase(folder: string, owner: Owner): ServiceDatabase {
  // Chats and sign-ins are nobody else's business.
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const database = new Database(join(folder, 'service.db'));
  owner.own(() => database.close());
  database.pragma('journal_mode = WAL');
  database.pragma('synchronous = NORMAL');
  database.pragma('foreign_keys = ON');
  migrate(database);
  return database;
}

function migrate(database: ServiceDatabase): void {
  const done = Number(database.pragma('user_version', { simple: true }));
  if (done > migrations.length) {
    throw new Error('The data of the local service was written by a newer version of Dolva.');
  }
  migrations.slice(done).forEach((step, index) => {
    database.transaction(() => {
      database.exec(step);
      database.pragma(`user_version = ${done + index + 1}`);
    })();
  });
}
