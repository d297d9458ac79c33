import { createHash, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/**
 * Removes the key from the address of a request. Returns false if it is missing or wrong. The key is new for
 * each start. Other users of this computer can reach the port too, and after a crash one of their programs
 * could use the port and receive tokens from pages that are still open. Without the key, both fail.
 */
export function takeKey(request: IncomingMessage, key: string): boolean {
  if (key === '') return true;
  const [, given = '', rest = ''] = /^\/([^/]*)(.*)$/.exec(request.url ?? '') ?? [];
  const digests = [given, key].map((text) => createHash('sha256').update(text).digest()) as [Buffer, Buffer];
  request.url = rest;
  return timingSafeEqual(...digests);
}

/**
 * Whether a request comes from the app's own pages or from a program, which sends no origin. Any web page in
 * the user's browser can reach a loopback address, but must not use the service, not even to guess sign-in
 * codes.
 */
export function isFromHere({ headers: { origin } }: IncomingMessage): boolean {
  return origin === undefined || /^https?:\/\/(?:[\w-]+\.)*localhost(?::\d+)?$/.test(origin);
}
