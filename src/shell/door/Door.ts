import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import { Entrances, WINDOW_TICKET_MS } from './entrances';
import { PageConnection, type PageSurface } from './PageConnection';
import { type DocumentFacts, sendDocument, sendFile } from './pageFiles';

/** Every page shares one origin, so that what it keeps in its storage is there after a restart. */
const HOST_NAME = 'dolva.localhost';
const COOKIE = 'dolva_page';
const LARGEST_MESSAGE = 256 * 1024 * 1024;

export interface DoorOptions {
  /** Taken when it is free; otherwise any other is. */
  readonly wantedPort: number;
  /** Folders with the built pages and their plain scripts. */
  readonly pageFolders: readonly string[];
  readonly facts: DocumentFacts;
}

type PageAddress = { readonly pageId: number; readonly rest: string };

/**
 * The one way into the core. Behind it lies a shell on the user's machine, so it listens on the loopback
 * address only, knows every page by a cookie of its own, and checks host, origin and cookie at each request.
 */
export class Door {
  readonly #server: Server;
  readonly #sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: LARGEST_MESSAGE,
  });
  readonly #entrances = new Entrances();
  readonly #pages = new Map<number, PageConnection>();
  #lastPageId = 0;

  private constructor(
    server: Server,
    private readonly options: DoorOptions,
  ) {
    this.#server = server;
    server.on('request', (request, response) => {
      this.#answer(request, response).catch((error: unknown) => {
        console.error('[shell] a page request failed:', error);
        if (response.headersSent) response.destroy();
        else refuse(response, 500);
      });
    });
    server.on('upgrade', (request, socket, head) => this.#upgrade(request, socket, head));
  }

  static async open(options: DoorOptions): Promise<Door> {
    const server = createServer({ keepAliveTimeout: 60_000 });
    await listen(server, options.wantedPort).catch(() => listen(server, 0));
    return new Door(server, options);
  }

  get port(): number {
    return (this.#server.address() as AddressInfo).port;
  }

  get origin(): string {
    return `http://${HOST_NAME}:${this.port}`;
  }

  /** A page that may come in once it has a ticket. */
  addPage(surface: PageSurface): PageConnection {
    this.#lastPageId += 1;
    const page = new PageConnection(this.#lastPageId, surface);
    this.#pages.set(page.id, page);
    page.onDestroyed.once(() => {
      this.#pages.delete(page.id);
      this.#entrances.forget(page.id);
    });
    return page;
  }

  /** An address that lets its opener in as this page, once. */
  entranceOf(page: PageConnection, query: string, lifetimeMs = WINDOW_TICKET_MS): string {
    return `${this.origin}/enter?ticket=${this.#entrances.issueTicket(page.id, query, lifetimeMs)}`;
  }

  close(): void {
    for (const page of [...this.#pages.values()]) page.destroy();
    this.#sockets.close();
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.headers.host !== `${HOST_NAME}:${this.port}`) return refuse(response, 403);
    const address = new URL(request.url ?? '/', this.origin);
    if (address.pathname === '/enter') return this.#enter(address, response);
    if (address.pathname === '/starting') return sendStartingPage(response, address);

    const page = pageAddressOf(address.pathname);
    if (!page) {
      const isPublic = request.method === 'GET' && !address.pathname.endsWith('.html');
      if (isPublic && (await sendFile(response, this.options.pageFolders, address.pathname))) return;
      return refuse(response, 404);
    }
    const connection = this.#pages.get(page.pageId);
    if (!connection || !this.#admits(request, page.pageId)) return refuse(response, 403);
    if (page.rest.startsWith('bytes')) {
      return connection.bytes.answer(request, response, page.rest.slice('bytes'.length + 1));
    }
    if (page.rest === '') {
      const [folder = ''] = this.options.pageFolders;
      return sendDocument(response, `${folder}/${connection.document}.html`, this.options.facts);
    }
    if (await sendFile(response, this.options.pageFolders, page.rest)) return;
    refuse(response, 404);
  }

  #enter(address: URL, response: ServerResponse): void {
    const entered = this.#entrances.redeem(address.searchParams.get('ticket') ?? '');
    if (!entered) {
      response.writeHead(403, { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' });
      response.end('This address has been used or has run out. Dolva prints a new one where it was started.');
      return;
    }
    const path = `/page/${entered.pageId}/`;
    response.writeHead(303, {
      location: entered.query === '' ? path : `${path}?${entered.query}`,
      'set-cookie': `${COOKIE}=${entered.cookie}; Path=${path}; HttpOnly; SameSite=Strict`,
      'cache-control': 'no-store',
    });
    response.end();
  }

  #upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const page = pageAddressOf(new URL(request.url ?? '/', this.origin).pathname);
    const connection = page?.rest === 'socket' ? this.#pages.get(page.pageId) : undefined;
    const allowed =
      request.headers.host === `${HOST_NAME}:${this.port}` &&
      request.headers.origin === this.origin &&
      page !== null &&
      connection !== undefined &&
      this.#admits(request, page.pageId);
    if (!allowed) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
      return;
    }
    this.#sockets.handleUpgrade(request, socket, head, (webSocket) => connection.attach(webSocket));
  }

  #admits(request: IncomingMessage, pageId: number): boolean {
    const { origin, cookie = '' } = request.headers;
    if (origin !== undefined && origin !== this.origin) return false;
    const value = cookie
      .split(';')
      .map((part) => part.trim().split('='))
      .find(([name]) => name === COOKIE)?.[1];
    return value !== undefined && this.#entrances.admits(pageId, value);
  }
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject);
      resolve();
    });
  });
}

function pageAddressOf(path: string): PageAddress | null {
  const match = /^\/page\/(\d+)\/(.*)$/.exec(path);
  return match ? { pageId: Number(match[1]), rest: match[2] ?? '' } : null;
}

function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status, { 'content-length': 0 });
  response.end();
}

/** Fills a new window with its background until the page itself arrives. */
function sendStartingPage(response: ServerResponse, address: URL): void {
  const asked = address.searchParams.get('background') ?? '';
  const colour = /^[0-9a-f]{6}$/i.test(asked) ? asked : 'EDEEF2';
  response.writeHead(200, {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
    'cache-control': 'no-store',
  });
  response.end(`<!doctype html><title>Dolva</title><style>html{background:#${colour}}</style>`);
}
