import type { Message } from '../agent/thinking/messages';
import type { ServiceDatabase } from './database';

/** What a language model has been told and has done in each chat. */
export class Conversations {
  readonly #database: ServiceDatabase;

  constructor(database: ServiceDatabase) {
    this.#database = database;
  }

  of(chatId: string): readonly Message[] {
    return this.#database
      .prepare<[string], { readonly message: string }>(
        'SELECT message FROM conversations WHERE chat_id = ? ORDER BY position',
      )
      .all(chatId)
      .map(({ message }) => JSON.parse(message));
  }

  add(chatId: string, message: Message): void {
    this.#database
      .prepare('INSERT INTO conversations (chat_id, message) VALUES (?, ?)')
      .run(chatId, JSON.stringify(message));
  }
}
