import { Notice, type Stop } from '../../shared/lifecycle';
import type { RunFrame, ServiceFrame } from '../../shared/protocol/frames';
import type { Chat } from '../storage/Chats';

/** A chat, its project, and a user who has it open. */
export interface ChatPlace {
  readonly chatId: string;
  readonly projectId: string;
  readonly userId: string;
}

/** A page that has a chat open. */
export interface Client extends ChatPlace {
  readonly sessionId: string;
  readonly machineId: string;
  send(frame: ServiceFrame): void;
  close(code: number, reason: string): void;
}

/** Holds all pages that are connected to a chat. */
export class Clients {
  readonly #clients = new Set<Client>();
  /** Emitted when a client connects or disconnects. */
  readonly changed = new Notice();

  add(client: Client): Stop {
    this.#clients.add(client);
    this.changed.emit();
    return () => {
      this.#clients.delete(client);
      this.changed.emit();
    };
  }

  has(fits: (client: Client) => boolean): boolean {
    return [...this.#clients].some(fits);
  }

  send(to: (client: Client) => boolean, frame: ServiceFrame): void {
    for (const client of [...this.#clients].filter(to)) client.send(frame);
  }

  sendRunFrame({ chatId }: ChatPlace, frame: RunFrame): void {
    this.send((client) => client.chatId === chatId, frame);
  }

  sendChatUpdate({ id, name, updated_at }: Chat): void {
    this.send((client) => client.chatId === id, { type: 'chat.updated', chat_id: id, name, updated_at });
  }

  dismiss(which: (client: Client) => boolean, code: number, reason: string): void {
    for (const client of [...this.#clients].filter(which)) client.close(code, reason);
  }
}
