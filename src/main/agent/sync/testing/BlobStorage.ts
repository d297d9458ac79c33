import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';

/** Simulates the hosted service and its blob storage, including failures. */
export class BlobStorage {
  /** Completely uploaded files, keyed by area and path. */
  readonly blobs = new Map<string, Buffer>();
  /** Received requests in order: the chat and files of each request for URLs, and the path of each upload. */
  readonly log: string[] = [];
  /**
   * Returns the HTTP status, optionally with an error code, for a request for URLs. 0 closes the connection.
   */
  refuseUrls = (_files: number, _token: string): number | [number, string] | undefined => undefined;
  refuseUpload = (_path: string, _query: string): number | undefined => undefined;

  readonly #blocks = new Map<string, Buffer>();
  readonly #server = createServer((request, response) => void this.#answer(request, response));

  async start(): Promise<string> {
    await new Promise<void>((resolve) => this.#server.listen(0, '127.0.0.1', resolve));
    return `${this.#origin}/api/v1`;
  }

  stop(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  get #origin(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams, search } = new URL(request.url ?? '', this.#origin);
    const body = await buffer(request).catch(() => null);
    if (!body) return;
    const refuse = (refusal: number | [number, string]) => {
      const [status, code] = [refusal].flat() as [number, string?];
      if (status === 0) request.socket.destroy();
      else response.writeHead(status).end(JSON.stringify({ error: { code } }));
    };

    if (request.method === 'POST') {
      const { files, machine_id } = JSON.parse(body.toString());
      const chat = /chats\/([^/]+)\/files\/upload-urls$/.exec(pathname)?.[1];
      this.log.push(`${chat} on ${machine_id}: ${files.map(({ path }: { path: string }) => path).sort()}`);
      const refusal = this.refuseUrls(files.length, request.headers.authorization?.slice(7) ?? '');
      if (refusal !== undefined) return refuse(refusal);
      const items = files.map(({ area, path }: { area: string; path: string }) => {
        return { area, path, url: `${this.#origin}/${area}/${encodeURIComponent(path)}?sig=a%2Bb%3D` };
      });
      response.end(JSON.stringify({ items }));
      return;
    }

    const name = decodeURIComponent(pathname.slice(1));
    this.log.push(`${request.method} ${name}`);
    const isSigned = search.startsWith('?sig=a%2Bb%3D') && !request.headers.authorization;
    const refusal = isSigned ? this.refuseUpload(name, search) : 403;
    if (refusal !== undefined) return refuse(refusal);
    const block = searchParams.get('blockid');
    if (block !== null) this.#blocks.set(`${name} ${block}`, body);
    else if (searchParams.get('comp') === 'blocklist') {
      const ids = [...body.toString().matchAll(/<Latest>(.+?)<\/Latest>/g)].map(([, id]) => `${name} ${id}`);
      this.blobs.set(name, Buffer.concat(ids.map((id) => this.#blocks.get(id) ?? Buffer.from('missing'))));
    } else if (request.headers['x-ms-blob-type'] === 'BlockBlob') this.blobs.set(name, body);
    response.writeHead(201).end();
  }
}
