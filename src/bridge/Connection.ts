import { Notice } from '../shared/lifecycle';
import type { ByteTicket, PageMessage, ShellMessage } from '../shared/pageWire';

interface Waiting {
  readonly resolve: (value: unknown) => void;
  readonly reject: (message: string) => void;
}

const RECONNECT_MS = 500;
const REPLACED = 4000;
const CLOSED = 4001;

/** The page's one socket to the core. What is asked before it is open waits for it. */
export class Connection {
  readonly onPush = new Map<string, Notice<readonly unknown[]>>();
  readonly onShellMessage = new Notice<[ShellMessage]>();
  readonly #waiting = new Map<number, Waiting>();
  readonly #unsent: PageMessage[] = [];
  #socket: WebSocket | null = null;
  #lastId = 0;

  connect(): void {
    const address = new URL('socket', location.href);
    address.protocol = 'ws:';
    address.search = '';
    const socket = new WebSocket(address);
    socket.onopen = () => {
      this.#socket = socket;
      for (const message of this.#unsent.splice(0)) this.post(message);
    };
    socket.onmessage = (event: MessageEvent<string>) => this.#take(JSON.parse(event.data) as ShellMessage);
    socket.onclose = (event) => {
      this.#socket = null;
      for (const waiting of this.#waiting.values())
        waiting.reject('Error: The connection to Dolva was lost.');
      this.#waiting.clear();
      if (event.code !== REPLACED && event.code !== CLOSED) setTimeout(() => this.connect(), RECONNECT_MS);
    };
  }

  post(message: PageMessage): void {
    if (this.#socket) this.#socket.send(JSON.stringify(message));
    else this.#unsent.push(message);
  }

  request(make: (id: number) => PageMessage): Promise<unknown> {
    this.#lastId += 1;
    const id = this.#lastId;
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { resolve, reject });
      this.post(make(id));
    });
  }

  follow(channel: string): Notice<readonly unknown[]> {
    let notice = this.onPush.get(channel);
    if (!notice) {
      notice = new Notice();
      this.onPush.set(channel, notice);
    }
    return notice;
  }

  #take(message: ShellMessage): void {
    switch (message[0]) {
      case 'answer':
        this.#settle(message[1], (waiting) => waiting.resolve(message[2]));
        return;
      case 'failure':
        this.#settle(message[1], (waiting) => waiting.reject(message[2]));
        return;
      case 'push':
        this.onPush.get(message[1])?.emit(...message[2]);
        return;
      default:
        this.onShellMessage.emit(message);
    }
  }

  #settle(id: number, settle: (waiting: Waiting) => void): void {
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (waiting) settle(waiting);
  }
}

/** Sends every byte array ahead over HTTP and leaves a ticket in its place. */
export async function sendBytesAhead(value: unknown): Promise<unknown> {
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
    const response = await fetch('bytes', { method: 'POST', body: value as BodyInit });
    if (!response.ok) throw new Error('The bytes could not be handed to Dolva.');
    return (await response.json()) as ByteTicket;
  }
  if (Array.isArray(value)) return Promise.all(value.map(sendBytesAhead));
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).map(
    async ([key, item]) => [key, await sendBytesAhead(item)] as const,
  );
  return Object.fromEntries(await Promise.all(entries));
}

export async function fetchBytes(ticket: ByteTicket): Promise<Uint8Array> {
  const response = await fetch(`bytes/${ticket.$bytes}`);
  if (!response.ok) throw new Error('The bytes are no longer there.');
  return new Uint8Array(await response.arrayBuffer());
}
