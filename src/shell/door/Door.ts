import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { type AddressInfo, createServer as createNetServer, type Server as NetServer } from 'node:net';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import type { EmbedRequest } from '../embedded/EmbeddedBrowser';
import { Entrances, WINDOW_TICKET_MS } from './entrances';
import { PageConnection, type PageSurface } from './PageConnection';
import { type DocumentFacts, sendDocument, sendFile } from './pageFiles';

/** All pages share one origin with a fixed host name, so that their storage persists across restarts. */
const HOST_NAME = 'dolva.localhost';
const COOKIE = 'dolva_page';
const MAX_MESSAGE_BYTES = 256 * 1024 * 1024;

export interface DoorOptions {
  /** Preferred port. If it is in use, any free port is chosen. */
  readonly wantedPort: number;
  /** Folders with the built pages and their scripts. */
  readonly pageFolders: readonly string[];
  readonly facts: DocumentFacts;
  /** Shows a web page inside the page over a separate socket. */
  readonly embed?: (page: PageConnection, socket: WebSocket, request: EmbedRequest) => void;
}

type PageAddress = { readonly key: string; readonly rest: string };

/**
 * HTTP and WebSocket server for the app's pages, and the only access to the core. Since the core can run
 * commands on the user's computer, the server only listens on the loopback address. It gives each page its
 * own cookie and checks host, origin and cookie of every request.
 */
export class Door {
  readonly #server: Server;
  readonly #sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: MAX_MESSAGE_BYTES,
  });
  readonly #entrances = new Entrances();
  readonly #pages = new Map<string, PageConnection>();
  #lastPageId = 0;
  #onIpv6: NetServer | null = null;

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
    const door = new Door(server, options);
    if (options.facts.platform === 'win32') door.#listenOnIpv6();
    return door;
  }

  /**
   * Also listens on the IPv6 loopback address. Browsers try it first, and on Windows a refused connection
   * takes almost a second.
   */
  #listenOnIpv6(): void {
    this.#onIpv6 = createNetServer((socket) => void this.#server.emit('connection', socket));
    // The computer may not support IPv6, or another program may use the port.
    this.#onIpv6.on('error', () => {}).listen(this.port, '::1');
  }

  get port(): number {
    return (this.#server.address() as AddressInfo).port;
  }

  get origin(): string {
    return `http://${HOST_NAME}:${this.port}`;
  }

  /** Adds a page. It can connect after it has used a ticket from `entranceOf`. */
  addPage(surface: PageSurface): PageConnection {
    this.#lastPageId += 1;
    const page = new PageConnection(this.#lastPageId, surface);
    this.#pages.set(page.key, page);
    page.onDestroyed.once(() => {
      this.#pages.delete(page.key);
      this.#entrances.forget(page.key);
    });
    return page;
  }

  /** Returns an address that gives access to the page once. */
  entranceOf(page: PageConnection, query: string, lifetimeMs = WINDOW_TICKET_MS): string {
    return `${this.origin}/enter?ticket=${this.#entrances.issueTicket(page.key, query, lifetimeMs)}`;
  }

  /** Returns a new cookie for a page whose browser has lost it, as an argument of `Network.setCookie`. */
  newCookieOf({ key }: PageConnection) {
    const value = this.#entrances.issueCookie(key);
    const path = `/page/${key}/`;
    return { url: this.origin, name: COOKIE, value, path, httpOnly: true, sameSite: 'Strict' } as const;
  }

  close(): void {
    for (const page of [...this.#pages.values()]) page.destroy();
    this.#sockets.close();
    this.#onIpv6?.close();
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.headers.host !== `${HOST_NAME}:${this.port}`) return refuse(response, 403);
    const address = this.#addressOf(request);
    if (!address) return refuse(response, 400);
    if (address.pathname === '/enter') return this.#enter(request, response, address);
    if (address.pathname === '/starting') return sendStartingPage(response, address);

    const { pageFolders, facts, embed } = this.options;
    const page = pageAddressOf(address.pathname);
    if (!page) {
      if (request.method === 'GET' && (await sendFile(response, pageFolders, address.pathname))) return;
      return refuse(response, 404);
    }
    const connection = this.#pages.get(page.key);
    if (!connection || !this.#admits(request, page.key)) {
      return refuse(
        response,
        403,
        'Open the address that Dolva printed in the terminal where it was started.',
      );
    }
    if (page.rest.startsWith('bytes')) {
      return connection.bytes.answer(request, response, page.rest.slice('bytes'.length + 1));
    }
    if (page.rest === '') {
      connection.beginDocument();
      const path = `${pageFolders[0]}/${connection.document}.html`;
      return sendDocument(response, path, { ...facts, proof: connection.proof }, embed !== undefined);
    }
    if (await sendFile(response, pageFolders, page.rest)) return;
    refuse(response, 404);
  }

  #enter(request: IncomingMessage, response: ServerResponse, address: URL): void {
    const entry = this.#entrances.redeem(address.searchParams.get('ticket') ?? '');
    if (entry.kind !== 'entered') {
      if (entry.kind === 'spent') this.#pages.get(entry.page)?.onTicketRejected.emit();
      const sentence =
        'This address was already used or has expired. Dolva prints a new one in the terminal where it was started.';
      refuse(response, 403, sentence);
      return;
    }
    const path = `/page/${entry.page}/`;
    const next = entry.query === '' ? path : `${path}?${entry.query}`;
    // After a click on a link of another site, such as a terminal in a web page, browsers don't send the new
    // cookie with a redirect. They do send it if this response loads the next page itself.
    const isForeign = request.headers['sec-fetch-site'] === 'cross-site';
    response.writeHead(isForeign ? 200 : 303, {
      ...(isForeign ? { refresh: `0;url=${next}` } : { location: next }),
      'set-cookie': `${COOKIE}=${entry.cookie}; Path=${path}; HttpOnly; SameSite=Strict`,
      'cache-control': 'no-store',
    });
    response.end();
  }

  #upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    // The server no longer handles errors of this socket. An unhandled error would crash the core.
    socket.on('error', () => socket.destroy());
    const address = this.#addressOf(request);
    const page = pageAddressOf(address?.pathname ?? '');
    const connection =
      page && /^(?:socket|web-view)$/.test(page.rest) ? this.#pages.get(page.key) : undefined;
    const isFromPage =
      request.headers.host === `${HOST_NAME}:${this.port}` &&
      request.headers.origin === this.origin &&
      connection !== undefined;
    if (!isFromPage || !this.#admits(request, connection.key)) {
      if (isFromPage) connection.onCookieLost.emit();
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
      return;
    }
    this.#sockets.handleUpgrade(request, socket, head, (webSocket) => {
      if (page?.rest === 'socket') connection.attach(webSocket);
      else this.options.embed?.(connection, webSocket, embedRequestOf(address, request));
    });
  }

  /**
   * Returns the URL of a request, or null if it is invalid. Any program on this computer may send requests.
   */
  #addressOf({ url = '' }: IncomingMessage): URL | null {
    return URL.canParse(url, this.origin) ? new URL(url, this.origin) : null;
  }

  #admits(request: IncomingMessage, pageKey: string): boolean {
    const { origin, cookie = '' } = request.headers;
    if (origin !== undefined && origin !== this.origin) return false;
    const value = cookie
      .split(';')
      .map((part) => part.trim().split('='))
      .find(([name]) => name === COOKIE)?.[1];
    return value !== undefined && this.#entrances.admits(pageKey, value);
  }
}

function embedRequestOf(address: URL | null, { headers }: IncomingMessage): EmbedRequest {
  const inspected = address?.searchParams.get('inspected');
  return {
    address: address?.searchParams.get('address') ?? '',
    inspected: inspected ? Number(inspected) : null,
    userAgent: headers['user-agent'] ?? '',
  };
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
  const [, key, rest] = /^\/page\/([\w-]+)\/(.*)$/.exec(path) ?? [];
  return key === undefined || rest === undefined ? null : { key, rest };
}

function refuse(response: ServerResponse, status: number, sentence = ''): void {
  response.writeHead(status, { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' });
  response.end(sentence);
}

/** Sends an empty page with the background of a new window, until the real page loads. */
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
