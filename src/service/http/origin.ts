import type { IncomingMessage } from 'node:http';

/**
 * Whether a request comes from this machine's own pages, or from a program, which names no origin. Any web
 * page in the user's browser can reach a loopback address; it has no business here, not even to guess at codes.
 */
export function isFromHere({ headers: { origin } }: IncomingMessage): boolean {
  return origin === undefined || /^https?:\/\/(?:[\w-]+\.)*localhost(?::\d+)?$/.test(origin);
}
