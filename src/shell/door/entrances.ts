import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

/** Long enough for the window that the core opens itself; it asks within a second. */
export const WINDOW_TICKET_MS = 30_000;
/** A person has to copy an address from the terminal. */
export const PERSON_TICKET_MS = 180_000;

interface Ticket {
  readonly pageId: number;
  readonly query: string;
  readonly expires: number;
}

/**
 * Who may come in. A ticket opens the door once, within its time; after that the page's cookie does, which
 * no script can read and which is sent to this one page's addresses only.
 */
export class Entrances {
  readonly #tickets = new Map<string, Ticket>();
  readonly #cookies = new Map<number, Buffer>();

  issueTicket(pageId: number, query: string, lifetimeMs: number): string {
    const now = Date.now();
    for (const [key, ticket] of this.#tickets) if (ticket.expires <= now) this.#tickets.delete(key);
    const secret = newSecret();
    this.#tickets.set(digestOf(secret).toString('hex'), { pageId, query, expires: now + lifetimeMs });
    return secret;
  }

  /** Takes the ticket in; null when it was used, has run out or never was one. */
  redeem(
    secret: string,
  ): { readonly pageId: number; readonly query: string; readonly cookie: string } | null {
    const key = digestOf(secret).toString('hex');
    const ticket = this.#tickets.get(key);
    this.#tickets.delete(key);
    if (!ticket || ticket.expires <= Date.now()) return null;
    const cookie = newSecret();
    this.#cookies.set(ticket.pageId, digestOf(cookie));
    return { pageId: ticket.pageId, query: ticket.query, cookie };
  }

  admits(pageId: number, cookie: string): boolean {
    const known = this.#cookies.get(pageId);
    return known !== undefined && timingSafeEqual(known, digestOf(cookie));
  }

  forget(pageId: number): void {
    this.#cookies.delete(pageId);
    for (const [key, ticket] of this.#tickets) if (ticket.pageId === pageId) this.#tickets.delete(key);
  }
}

function newSecret(): string {
  return randomBytes(32).toString('base64url');
}

// Only digests are kept, and equal lengths are what a comparison in constant time needs.
function digestOf(secret: string): Buffer {
  return createHash('sha256').update(secret).digest();
}
