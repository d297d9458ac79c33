import { randomInt } from 'node:crypto';
import { RateLimit } from './RateLimit';

const LIFETIME_MS = 10 * 60_000;
const TRIES = 5;
const HOUR_MS = 60 * 60_000;

/**
 * The one-time codes that wait to be typed in. Any program on the machine, another user's too, can ask for
 * codes and guess at them; the limits leave it 50 guesses an hour at a number of a million.
 */
export class SignInCodes {
  readonly #codes = new Map<string, { readonly code: string; readonly until: number; tries: number }>();
  readonly #perAddress = new RateLimit(10, HOUR_MS);
  readonly #altogether = new RateLimit(30, HOUR_MS);

  /** A new code for the address, which takes the place of the one before. */
  make(email: string): string {
    this.#perAddress.take(email);
    this.#altogether.take('');
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    this.#codes.set(email, { code, until: Date.now() + LIFETIME_MS, tries: 0 });
    return code;
  }

  /** True once for the right code. */
  redeem(email: string, code: string): boolean {
    const waiting = this.#codes.get(email);
    if (!waiting) return false;
    waiting.tries++;
    const right = waiting.code === code && Date.now() < waiting.until;
    if (right || waiting.tries >= TRIES) this.#codes.delete(email);
    return right;
  }
}
