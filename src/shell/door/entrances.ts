import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

/** Lifetime in ms of a ticket for a window that the core opens. The window uses it within a second. */
export const WINDOW_TICKET_MS = 30_000;
/** Lifetime in ms of a ticket that a user copies from the terminal. */
export const PERSON_TICKET_MS = 180_000;

interface Ticket {
  readonly page: string;
  readonly query: string;
  readonly expires: number;
}

export type Entry =
  | { readonly kind: 'entered'; readonly page: string; readonly query: string; readonly cookie: string }
  /** The ticket is known, but it has expired or was used before. */
  | { readonly kind: 'spent'; readonly page: string }
  | { readonly kind: 'unknown' };

/**
 * Controls access to the pages. A ticket is valid once and for a limited time. After that, the page uses a
 * cookie that scripts can't read and that is only sent to the addresses of this page.
 */
export class Entrances {
  readonly #tickets = new Map<string, Ticket>();
  readonly #cookies = new Map<string, Buffer>();

  issueTicket(page: string, query: string, lifetimeMs: number): string {
    const secret = newSecret();
    this.#tickets.set(digestOf(secret).toString('hex'), { page, query, expires: Date.now() + lifetimeMs });
    return secret;
  }

  /** Uses up a ticket and returns the cookie for its page. */
  redeem(secret: string): Entry {
    const key = digestOf(secret).toString('hex');
    const ticket = this.#tickets.get(key);
    if (!ticket) return { kind: 'unknown' };
    const { page, query, expires } = ticket;
    if (expires <= Date.now()) return { kind: 'spent', page };
    this.#tickets.set(key, { ...ticket, expires: 0 });
    return { kind: 'entered', page, query, cookie: this.issueCookie(page) };
  }

  /** Returns a new cookie for a page. The previous one is no longer valid. */
  issueCookie(page: string): string {
    const cookie = newSecret();
    this.#cookies.set(page, digestOf(cookie));
    return cookie;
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

// Only hashes are stored. They also have equal lengths, which `timingSafeEqual` requires.
function digestOf(secret: string): Buffer {
  return createHash('sha256').update(secret).digest();
}
