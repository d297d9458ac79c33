import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

const MAX_BODY_BYTES = 4_194_304;

/**
 * Receives events from a CAD program on a free local port. Web pages can post to such a port as well, but
 * their requests have an `Origin` header or another host name, so these get a 404. Listeners must still ask
 * the program itself before they treat a document as closed.
 */
export class EventServer {
  #server: Server | null = null;

  constructor(
    private readonly path: string,
    private readonly onEvent: (event: unknown) => void,
  ) {}

  /** The port, or 0 before the server listens. */
  get port(): number {
    const address = this.#server?.address() as AddressInfo | null | undefined;
    return address?.port ?? 0;
  }

  async start(): Promise<void> {
    const server = createServer((request, response) => {
      if (!this.#isWelcome(request)) {
        request.resume();
        response.writeHead(404).end();
        return;
      }
      const chunks: Buffer[] = [];
      let size = 0;
      request.on('data', (chunk: Buffer) => {
        size += chunk.length;
        if (size <= MAX_BODY_BYTES) chunks.push(chunk);
      });
      request.on('end', () => {
        response.writeHead(200, { 'Content-Type': 'application/json' }).end('{}');
        if (size <= MAX_BODY_BYTES) this.#take(Buffer.concat(chunks).toString('utf8'));
      });
    });
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(0, '127.0.0.1', resolve);
    });
    server.on('error', (error) => console.warn('[cad] the event server failed:', error));
    server.unref();
    this.#server = server;
  }

  stop(): void {
    this.#server?.close();
    this.#server?.closeAllConnections();
    this.#server = null;
  }

  #isWelcome({ method, url = '', headers }: IncomingMessage): boolean {
    const hosts = [`127.0.0.1:${this.port}`, `localhost:${this.port}`];
    const isOurs = headers.origin === undefined && hosts.includes(headers.host ?? '');
    return isOurs && method === 'POST' && url.startsWith(this.path);
  }

  #take(text: string): void {
    let event: unknown;
    try {
      event = JSON.parse(text);
    } catch {
      return;
    }
    this.onEvent(event);
  }
}
