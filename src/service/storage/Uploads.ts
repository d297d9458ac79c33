import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { UploadAnswer } from '../../shared/protocol/rest';
import type { User } from './Accounts';
import type { ServiceDatabase } from './database';

/** Stores the files attached to messages. Their contents are in a folder beside the database, named by id. */
export class Uploads {
  readonly #database: ServiceDatabase;
  readonly #folder: string;

  constructor(database: ServiceDatabase, dataFolder: string) {
    this.#database = database;
    this.#folder = join(dataFolder, 'uploads');
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
  }

  async add(user: User, file: File): Promise<UploadAnswer> {
    const id = randomUUID();
    const mime = file.type || 'application/octet-stream';
    await writeFile(join(this.#folder, id), new Uint8Array(await file.arrayBuffer()));
    this.#database
      .prepare('INSERT INTO uploads VALUES (?, ?, ?, ?, ?)')
      .run(id, user.id, file.name, mime, file.size);
    return { file_id: id, size: file.size, mime };
  }
}
