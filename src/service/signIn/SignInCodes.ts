import { randomInt } from 'node:crypto';
import { RateLimit } from './RateLimit';

const LIFETIME_MS = 10 * 60_000;
const TRIES = 5;
const HOUR_MS = 60 * 60_000;

/**
 * Stores one-time sign-in codes until they are used. Any program on the machine, even of another user, can
 * request codes and guess them. The limits allow at most 50 guesses per hour for an address, out of a million
 * codes.
 */
export class SignInCodes {
  readonly #codes = new Map<string, { readonly code: string; readonly until: number; tries: number }>();
  readonly #perAddress = new RateLimit(10, HOUR_MS);
  readonly #altogether = new RateLimit(30, HOUR_MS);

  /** Creates a code for an e-mail address, which replaces the previous one. */
  make(email: string): string {
    this.#perAddress.take(email);
    this.#altogether.take('');
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    this.#codes.set(email, { code, until: Date.now() + LIFETIME_MS, tries: 0 });
    return code;
  }

  /** Returns true if the code is right. Each code works only once. */
  redeem(email: string, code: string): boolean {
    const waiting = this.#codes.get(email);
    if (!waiting) return false;
    waiting.tries++;
    const right = waiting.code === code && Date.now() < waiting.until;
    if (right || waiting.tries >= TRIES) this.#codes.delete(email);
    return right;
  }
}
