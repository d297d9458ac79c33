import { createHash, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/**
 * Takes the key off the request's address; false when it isn't there. Other users of this computer reach the
 * port, too, and whoever listens there after a crash is handed tokens by pages that are still open: neither gets
 * anywhere without the key of this one start.
 */
export function takeKey(request: IncomingMessage, key: string): boolean {
  if (key === '') return true;
  const [, given = '', rest = ''] = /^\/([^/]*)(.*)$/.exec(request.url ?? '') ?? [];
  const digests = [given, key].map((text) => createHash('sha256').update(text).digest()) as [Buffer, Buffer];
  request.url = rest;
  return timingSafeEqual(...digests);
}

/**
 * Whether a request comes from this machine's own pages, or from a program, which names no origin. Any web
 * page in the user's browser can reach a loopback address; it has no business here, not even to guess at codes.
 */
export function isFromHere({ headers: { origin } }: IncomingMessage): boolean {
  return origin === undefined || /^https?:\/\/(?:[\w-]+\.)*localhost(?::\d+)?$/.test(origin);
}
