import { parsedJson } from '../../shared/parsedJson';
import type { Message } from '../agent/thinking/messages';
import type { ServiceDatabase } from './database';

/** Stores the conversation with the language model for each chat. */
export class Conversations {
  readonly #database: ServiceDatabase;

  constructor(database: ServiceDatabase) {
    this.#database = database;
  }

  /**
   * Returns the messages of a chat. If some are unreadable, returns only the turns after them: the damage must
   * not end a chat that the user can still read.
   */
  of(chatId: string): readonly Message[] {
    const messages = this.#database
      .prepare<[string], { readonly message: string }>(
        'SELECT message FROM conversations WHERE chat_id = ? ORDER BY position',
      )
      .all(chatId)
      .map(({ message }) => parsedJson(message) as Message | undefined); // Written by this class.
    const lost = messages.lastIndexOf(undefined);
    const readable = messages.slice(lost + 1).filter((message) => message !== undefined);
    if (lost < 0) return readable;
    const start = readable.findIndex(({ role }) => role === 'user');
    return start < 0 ? [] : readable.slice(start);
  }

  add(chatId: string, message: Message): void {
    this.#database
      .prepare('INSERT INTO conversations (chat_id, message) VALUES (?, ?)')
      .run(chatId, JSON.stringify(message));
  }
}
