import { randomUUID } from 'node:crypto';
import { inTransaction } from '../../node/sqlite';
import type { ChatMessage } from '../../shared/protocol/frames';
import type { ChatSummary } from '../../shared/protocol/rest';
import { missing } from '../failure';
import { emptyLog, fromStored, type ServiceDatabase } from './database';

/** Placeholder name of a new chat. The page animates the change to the first real name. */
const UNNAMED = 'New chat';

export interface Chat extends ChatSummary {
  readonly project_id: string;
}

export type ChatChange = Partial<Pick<ChatSummary, 'name' | 'model' | 'reasoning_effort' | 'commands'>>;

interface ChatRow extends Omit<Chat, 'name' | 'commands'> {
  readonly name: string | null;
  readonly commands: string;
}

interface MessageRow extends Omit<ChatMessage, 'attachments'> {
  readonly attachments: string;
}

const CHAT = 'SELECT id, project_id, name, model, reasoning_effort, commands, updated_at FROM chats';

export class Chats {
  readonly #database: ServiceDatabase;

  constructor(database: ServiceDatabase) {
    this.#database = database;
  }

  /** Returns the chats of a project, most recent first. */
  list(projectId: string): readonly Chat[] {
    return this.#database
      .prepare<[string], ChatRow>(`${CHAT} WHERE project_id = ? ORDER BY updated_at DESC`)
      .all(projectId)
      .map(chatOf);
  }

  get(id: string): Chat {
    const row = this.#database.prepare<[string], ChatRow>(`${CHAT} WHERE id = ?`).get(id);
    if (!row) throw missing('chat');
    return chatOf(row);
  }

  create(projectId: string, change: ChatChange): Chat {
    const id = randomUUID();
    this.#database
      .prepare('INSERT INTO chats (id, project_id, updated_at) VALUES (?, ?, ?)')
      .run(id, projectId, new Date().toISOString());
    return this.change(id, change);
  }

  change(id: string, { name, model, reasoning_effort, commands }: ChatChange): Chat {
    this.#database
      .prepare(
        `UPDATE chats SET name = coalesce(?, name), model = coalesce(?, model),
           reasoning_effort = coalesce(?, reasoning_effort), commands = coalesce(?, commands)
         WHERE id = ?`,
      )
      .run(
        name ?? null,
        model ?? null,
        reasoning_effort ?? null,
        commands ? JSON.stringify(commands) : null,
        id,
      );
    return this.get(id);
  }

  /** Names a chat. Returns null if it already has a name. */
  nameOnce(id: string, name: string): Chat | null {
    const { changes } = this.#database
      .prepare('UPDATE chats SET name = ? WHERE id = ? AND name IS NULL')
      .run(name, id);
    return changes > 0 ? this.get(id) : null;
  }

  remove(id: string): void {
    this.#database.prepare('DELETE FROM chats WHERE id = ?').run(id);
    emptyLog(this.#database);
  }

  messages(id: string): readonly ChatMessage[] {
    return this.#database
      .prepare<[string], MessageRow>(
        `SELECT id, chat_id, user_id, role, content, attachments, run_id, created_at
         FROM messages WHERE chat_id = ? ORDER BY position`,
      )
      .all(id)
      .map((row) => ({ ...row, attachments: fromStored(row.attachments) }));
  }

  /**
   * Returns the current time, but always later than everything in the chat. Entries are sorted by time, and
   * the system clock may have been set back.
   */
  nextTime(id: string): string {
    const latest = Date.parse(this.get(id).updated_at);
    return new Date(Math.max(Date.now(), latest + 1)).toISOString();
  }

  addMessage(content: Omit<ChatMessage, 'id' | 'created_at'>): ChatMessage {
    const message = { id: randomUUID(), ...content, created_at: this.nextTime(content.chat_id) };
    inTransaction(this.#database, () => {
      this.#database
        .prepare(
          `INSERT INTO messages (id, chat_id, user_id, role, content, attachments, run_id, created_at)
           VALUES (@id, @chat_id, @user_id, @role, @content, @attachments, @run_id, @created_at)`,
        )
        .run({ ...message, attachments: JSON.stringify(message.attachments) });
      this.#database
        .prepare('UPDATE chats SET updated_at = ? WHERE id = ?')
        .run(message.created_at, message.chat_id);
      this.#database
        .prepare('UPDATE projects SET updated_at = ? WHERE id = (SELECT project_id FROM chats WHERE id = ?)')
        .run(message.created_at, message.chat_id);
    });
    return message;
  }
}

function chatOf(row: ChatRow): Chat {
  return { ...row, name: row.name ?? UNNAMED, commands: fromStored(row.commands) };
}
