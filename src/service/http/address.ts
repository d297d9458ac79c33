import type { IncomingMessage } from 'node:http';

export interface Address {
  readonly path: string;
  readonly query: URLSearchParams;
}

/** Taken apart by hand: `URL` fails on some addresses, and its error shows the token that they may hold. */
export function addressOf({ url = '/' }: IncomingMessage): Address {
  const [path = '/', ...query] = url.split('?');
  return { path, query: new URLSearchParams(query.join('?')) };
}
