import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

/** Long enough for the window that the core opens itself; it asks within a second. */
export const WINDOW_TICKET_MS = 30_000;
/** A person has to copy an address from the terminal. */
export const PERSON_TICKET_MS = 180_000;

interface Ticket {
  readonly page: string;
  readonly query: string;
  readonly expires: number;
}

export type Entry =
  | { readonly kind: 'entered'; readonly page: string; readonly query: string; readonly cookie: string }
  /** The ticket was a good one, but it has been used or has run out. */
  | { readonly kind: 'spent'; readonly page: string }
  | { readonly kind: 'unknown' };

/**
 * Who may come in, and as which page. A ticket opens the door once, within its time; after that the page's
 * cookie does, which no script can read and which is sent to this one page's addresses only.
 */
export class Entrances {
  readonly #tickets = new Map<string, Ticket>();
  readonly #cookies = new Map<string, Buffer>();

  issueTicket(page: string, query: string, lifetimeMs: number): string {
    const secret = newSecret();
    this.#tickets.set(digestOf(secret).toString('hex'), { page, query, expires: Date.now() + lifetimeMs });
    return secret;
  }

  /** Takes the ticket in. */
  redeem(secret: string): Entry {
    const key = digestOf(secret).toString('hex');
    const ticket = this.#tickets.get(key);
    if (!ticket) return { kind: 'unknown' };
    const { page, query, expires } = ticket;
    if (expires <= Date.now()) return { kind: 'spent', page };
    this.#tickets.set(key, { ...ticket, expires: 0 });
    const cookie = newSecret();
    this.#cookies.set(page, digestOf(cookie));
    return { kind: 'entered', page, query, cookie };
  }

  admits(page: string, cookie: string): boolean {
    const known = this.#cookies.get(page);
    return known !== undefined && timingSafeEqual(known, digestOf(cookie));
  }

  forget(page: string): void {
    this.#cookies.delete(page);
    for (const [key, ticket] of this.#tickets) if (ticket.page === page) this.#tickets.delete(key);
  }
}

function newSecret(): string {
  return randomBytes(32).toString('base64url');
}

// Only digests are kept, and equal lengths are what a comparison in constant time needs.
function digestOf(secret: string): Buffer {
  return createHash('sha256').update(secret).digest();
}
