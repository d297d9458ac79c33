import type { IncomingMessage } from 'node:http';

export interface Address {
  readonly path: string;
  readonly query: URLSearchParams;
}

/**
 * Splits the address without `URL`, which throws for some addresses. Its error message would reveal the token
 * in them.
 */
export function addressOf({ url = '/' }: IncomingMessage): Address {
  const [path = '/', ...query] = url.split('?');
  return { path, query: new URLSearchParams(query.join('?')) };
}
