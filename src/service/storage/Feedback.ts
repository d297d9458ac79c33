import type { User } from './Accounts';
import type { ServiceDatabase } from './database';

export interface FeedbackEntry {
  readonly chatId: string | null;
  /** Id of the message, or of the run if its response isn't a message. */
  readonly responseId: string | null;
  readonly rating: string | null;
  /** The complete request body. */
  readonly body: object;
}

export interface Rating {
  readonly message_id: string;
  readonly rating: string;
}

export class Feedback {
  readonly #database: ServiceDatabase;

  constructor(database: ServiceDatabase) {
    this.#database = database;
  }

  add(user: User, { chatId, responseId, rating, body }: FeedbackEntry): void {
    this.#database
      .prepare('INSERT INTO feedback (user_id, chat_id, response_id, rating, body) VALUES (?, ?, ?, ?, ?)')
      .run(user.id, chatId, responseId, rating, JSON.stringify(body));
  }

  /** Returns the user's latest rating of each response in the chat. */
  ratings(user: User, chatId: string): readonly Rating[] {
    return this.#database
      .prepare<[string, string], Rating>(
        `SELECT response_id AS message_id, rating FROM feedback WHERE position IN (
           SELECT max(position) FROM feedback
           WHERE user_id = ? AND chat_id = ? AND response_id IS NOT NULL AND rating IS NOT NULL
           GROUP BY response_id
         )`,
      )
      .all(user.id, chatId);
  }
}
