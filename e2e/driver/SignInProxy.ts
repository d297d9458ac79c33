import { randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

/** Time in ms for which a refresh token is still accepted after its first use. */
export const REUSE_MS = 10_000;

interface RefreshToken {
  /** Token of the service behind the proxy. */
  readonly original: string;
  firstUse: number | null;
}

/**
 * Passes requests to the sign-in endpoints of a service, but accepts each refresh token only once, as many
 * hosted sign-in services do. Its troubles can be chosen.
 */
export class SignInProxy {
  /** `unavailable` refuses all requests. `lost` drops the response of the next renewal, and then ends. */
  trouble: 'none' | 'unavailable' | 'lost' = 'none';
  readonly #tokens = new Map<string, RefreshToken>();
  readonly #server = createServer((request, response) => void this.#handle(request, response));

  /** @param target origin of the service, such as `http://localhost:1234` */
  private constructor(private readonly target: string) {}

  static async start(target: string): Promise<SignInProxy> {
    const proxy = new SignInProxy(target);
    await new Promise<void>((resolve) => proxy.#server.listen(0, 'localhost', resolve));
    return proxy;
  }

  /** Value for `DOLVA_SIGN_IN`. */
  get address(): string {
    return `http://localhost:${(this.#server.address() as AddressInfo).port}/auth/v1`;
  }

  end(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = 'GET', url = '/', headers } = request;
    const isRenewal = method === 'POST' && url.endsWith('/token');
    let body = await text(request);
    if (method !== 'OPTIONS' && this.trouble === 'unavailable') {
      response.writeHead(503, { 'Access-Control-Allow-Origin': '*' }).end();
      return;
    }
    if (isRenewal) {
      const known = this.#tokens.get(JSON.parse(body).refresh_token);
      if (!known || (known.firstUse !== null && Date.now() - known.firstUse > REUSE_MS)) {
        response.writeHead(401, { 'Access-Control-Allow-Origin': '*' }).end();
        return;
      }
      known.firstUse ??= Date.now();
      body = JSON.stringify({ refresh_token: known.original });
    }
    const answer = await fetch(`${this.target}${url}`, {
      method,
      headers: headers.authorization ? { authorization: headers.authorization } : {},
      body: body === '' ? undefined : body,
    });
    if (isRenewal && this.trouble === 'lost') {
      this.trouble = 'none';
      request.socket.destroy();
      return;
    }
    const answered = await answer.text();
    response.writeHead(answer.status, Object.fromEntries(answer.headers));
    response.end(answered === '' ? '' : this.#withOwnToken(answered));
  }

  #withOwnToken(answer: string): string {
    const session = JSON.parse(answer);
    if (typeof session.refresh_token !== 'string') return answer;
    const token = randomUUID();
    this.#tokens.set(token, { original: session.refresh_token, firstUse: null });
    return JSON.stringify({ ...session, refresh_token: token });
  }
}
