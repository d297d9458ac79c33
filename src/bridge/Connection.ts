import { Notice } from '../shared/lifecycle';
import { type ByteTicket, CONNECTION_LOST, type PageMessage, type ShellMessage } from '../shared/pageWire';

interface Waiting {
  readonly resolve: (value: unknown) => void;
  readonly reject: (message: string) => void;
}

const RECONNECT_MS = 500;
/** Messages for the close codes with which the core ends a connection permanently. */
const FINAL: ReadonlyMap<number, string> = new Map([
  [4000, 'Dolva has been opened in another window.'],
  [4001, 'Dolva has been closed.'],
]);

/** Socket connection between the page and the core. Messages are queued until it is open. */
export class Connection {
  readonly #pushes = new Map<string, Notice<readonly unknown[]>>();
  readonly onShellMessage = new Notice<[ShellMessage]>();
  /** Emitted when the connection has ended permanently. The page is then unusable. */
  readonly onEnd = new Notice<[reason: string]>();
  readonly #waiting = new Map<number, Waiting>();
  #unsent: PageMessage[] = [];
  #socket: WebSocket | null = null;
  #lastId = 0;

  constructor(private readonly proof: string) {}

  connect(): void {
    const address = new URL('socket', location.href);
    address.protocol = 'ws:';
    address.search = '';
    const socket = new WebSocket(address);
    socket.onmessage = (event: MessageEvent<string>) => {
      const message = JSON.parse(event.data) as ShellMessage;
      if (this.#socket) this.#take(message);
      else if (message[0] === 'here' && message[1] === this.proof) this.#begin(socket);
      // Another program is using the port. It must not receive any data.
      else socket.close();
    };
    socket.onclose = ({ code }) => {
      this.#socket = null;
      this.#refuseRequests(`Error: ${CONNECTION_LOST}`);
      const end = FINAL.get(code);
      if (end === undefined) setTimeout(() => this.connect(), RECONNECT_MS);
      else this.onEnd.emit(end);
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

  #begin(socket: WebSocket): void {
    this.#socket = socket;
    for (const message of this.#unsent.splice(0)) this.post(message);
  }

  follow(channel: string): Notice<readonly unknown[]> {
    let notice = this.#pushes.get(channel);
    if (!notice) {
      notice = new Notice();
      this.#pushes.set(channel, notice);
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
        this.#pushes.get(message[1])?.emit(...message[2]);
        return;
      default:
        this.onShellMessage.emit(message);
    }
  }

  #refuseRequests(reason: string): void {
    // Rejected requests must not be sent when the connection is restored.
    this.#unsent = this.#unsent.filter(([kind]) => kind !== 'request' && kind !== 'surface-request');
    for (const waiting of this.#waiting.values()) waiting.reject(reason);
    this.#waiting.clear();
  }

  #settle(id: number, settle: (waiting: Waiting) => void): void {
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (waiting) settle(waiting);
  }
}

/** Uploads every byte array over HTTP and replaces it with a ticket. */
export async function uploadBytes(value: unknown): Promise<unknown> {
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
    const response = await fetch('bytes', { method: 'POST', body: value as BodyInit });
    if (!response.ok) throw new Error('The data could not be sent to Dolva.');
    return (await response.json()) as ByteTicket;
  }
  if (Array.isArray(value)) return Promise.all(value.map(uploadBytes));
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).map(async ([key, item]) => [key, await uploadBytes(item)] as const);
  return Object.fromEntries(await Promise.all(entries));
}

export async function fetchBytes(ticket: ByteTicket): Promise<Uint8Array> {
  const response = await fetch(`bytes/${ticket.$bytes}`);
  if (!response.ok || !response.body) throw new Error('The data is no longer available.');
  // Read in chunks, because the browser blocks the page while it assembles a large file itself.
  const bytes = new Uint8Array(Number(response.headers.get('content-length')));
  let end = 0;
  for await (const piece of response.body) {
    bytes.set(piece, end);
    end += piece.length;
  }
  return bytes;
}
