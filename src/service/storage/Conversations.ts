import type { Message } from '../agent/thinking/messages';
import { fromStored, type ServiceDatabase } from './database';

/** Stores the conversation with the language model for each chat. */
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
      .map(({ message }) => fromStored(message));
  }

  add(chatId: string, message: Message): void {
    this.#database
      .prepare('INSERT INTO conversations (chat_id, message) VALUES (?, ?)')
      .run(chatId, JSON.stringify(message));
  }
}
