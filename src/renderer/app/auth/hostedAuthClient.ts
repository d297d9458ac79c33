import { Notice, Owner, type Stop } from '../../../shared/lifecycle';
import type { SignInSession } from '../../../shared/protocol/rest';
import { recordOf, text } from '../../../shared/read';
import { buildSettings } from '../buildSettings';
import { exclusively } from '../settings/exclusively';
import { authSessionStorage, type KeptSession, readSession } from './storedSession';

/**
 * Time in ms before its expiry at which a session is renewed. Sessions of less than four minutes are renewed
 * after three quarters of their lifetime.
 */
const RENEW_BEFORE_MS = 60_000;
const RETRY_MS = 30_000;
const MAX_TIMER_MS = 2 ** 31 - 1;
/**
 * Timeout of a request in ms. A renewal that hangs blocks the requests of all windows, and the start of the
 * first window.
 */
const REQUEST_TIMEOUT_MS = 10_000;
/**
 * Time in ms after which a renewal without a response is requested again. The service may have replaced the
 * refresh token, and many services accept the old one for only 10 s more.
 */
const REPEAT_RENEWAL_MS = 4_000;
const NAME = 'dolva-auth';

/** Thrown when the sign-in service refuses a request. */
export class SignInError extends Error {
  override readonly name = 'SignInError';

  constructor(
    readonly status: number,
    message: string,
    /** Whether a proxy or web filter responded with a page of its own. */
    readonly isFromProxy = false,
  ) {
    super(message);
  }

  /** Whether the service no longer knows the session, so that retrying is useless. */
  get isFinal(): boolean {
    return !this.isFromProxy && [400, 401, 403].includes(this.status);
  }
}

/**
 * Client of the hosted sign-in service. All windows share the stored session, and a renewal in one window
 * renews it for all.
 */
export class HostedAuthClient {
  readonly #changed = new Notice<[session: SignInSession | null, elsewhere: boolean]>();
  #known: KeptSession | null = null;
  /** Number of writes by this window. A read that began before a write is stale and gets repeated. */
  #writes = 0;
  #announce: () => void = () => {};
  /** Running renewals, keyed by the refused token. Concurrent callers share one renewal. */
  readonly #renewals = new Map<string | null, Promise<KeptSession | null>>();
  /**
   * Time until which the stored session is used without trying to renew it, because the service didn't
   * respond.
   */
  #unreachableUntil = 0;

  /**
   * Keeps the session renewed, and calls the listener whenever it changes. `elsewhere` is true if another
   * window or an earlier launch changed it.
   */
  follow(listener: (session: SignInSession | null, elsewhere: boolean) => void): Stop {
    const owner = new Owner('sign-in session');
    const windows = new BroadcastChannel(NAME);
    owner.own(() => windows.close());
    windows.onmessage = () => void this.#read().catch(reportFailure);
    this.#announce = () => windows.postMessage('changed');
    owner.own(() => {
      this.#announce = () => {};
    });

    let timer: ReturnType<typeof setTimeout> | undefined;
    const renewIn = (ms: number, session: KeptSession) => {
      clearTimeout(timer);
      timer = setTimeout(
        () => {
          this.renew(session.access_token).catch(() => {
            if (!owner.ended) renewIn(RETRY_MS, session);
          });
        },
        Math.min(Math.max(ms, 0), MAX_TIMER_MS),
      );
    };
    const schedule = () => {
      clearTimeout(timer);
      if (this.#known) renewIn(renewalTime(this.#known) - Date.now(), this.#known);
    };
    owner.own(() => clearTimeout(timer));
    owner.own(this.#changed.on(schedule));
    owner.own(this.#changed.on(listener));
    schedule();
    return owner.end;
  }

  /** Returns the current session, and renews it first if necessary. */
  async session(): Promise<KeptSession | null> {
    const stored = await this.#read();
    if (!stored || isFresh(stored) || Date.now() < this.#unreachableUntil) return stored;
    return this.renew(stored.access_token).catch(() => {
      this.#unreachableUntil = Date.now() + RETRY_MS;
      // Without a connection, the old session still identifies the user.
      return stored;
    });
  }

  /**
   * Returns a session whose access token differs from the refused one, or null if the service ended the
   * session. Rejects if the service can't be reached.
   */
  renew(refused: string | null): Promise<KeptSession | null> {
    const known = this.#renewals.get(refused);
    if (known) return known;
    const renewal = this.#renew(refused).finally(() => this.#renewals.delete(refused));
    this.#renewals.set(refused, renewal);
    return renewal;
  }

  #renew(refused: string | null): Promise<KeptSession | null> {
    return exclusively(NAME, async () => {
      const before = await this.#read();
      if (!before) return null;
      if (before.access_token !== refused && isFresh(before)) return before;
      const answer = await this.#requestRenewal(before).catch(ignoreFinal);
      return this.#replace(before, answer);
    });
  }

  async #requestRenewal({ refresh_token }: KeptSession): Promise<KeptSession> {
    const request = async (timeoutMs: number) =>
      sessionIn(await this.#call('POST', '/token', { refresh_token }, null, timeoutMs));
    const repeatAt = Date.now() + REPEAT_RENEWAL_MS;
    try {
      return await request(REPEAT_RENEWAL_MS);
    } catch (error) {
      if (!isResponseLost(error)) throw error;
      await new Promise((resolve) => setTimeout(resolve, repeatAt - Date.now()));
      return request(REQUEST_TIMEOUT_MS - REPEAT_RENEWAL_MS);
    }
  }

  async verify(email: string, code: string): Promise<SignInSession> {
    const session = sessionIn(await this.#call('POST', '/verify', { email, token: code, type: 'email' }));
    await this.#keep(session);
    return session;
  }

  async updateUser(data: SignInSession['user']['user_metadata']): Promise<void> {
    const session = await this.session();
    await this.#call('PUT', '/user', { data }, session);
    if (!session) return;
    // Some services return the session and others the user, so the response is ignored.
    const user = { ...session.user, user_metadata: { ...session.user.user_metadata, ...data } };
    await this.#replace(session, { ...session, user });
  }

  /** Removes the session from this computer immediately. Rejects if the service can't be notified. */
  async signOut(): Promise<void> {
    // Requests that were started during the sign-out, such as the deletion of a render, must read the token
    // before it is removed.
    await this.#read().catch(reportFailure);
    const session = this.#known;
    const removed = this.#keep(null);
    const notified = session && this.#call('POST', '/logout', {}, session).catch(ignoreFinal);
    await Promise.all([removed, notified]);
  }

  /** Stores the response of the service, unless the user signed out or in again in the meantime. */
  async #replace(before: KeptSession | null, answer: KeptSession | null): Promise<KeptSession | null> {
    const now = await this.#read();
    return now?.refresh_token === before?.refresh_token ? this.#keep(answer) : now;
  }

  async #keep(session: KeptSession | null): Promise<KeptSession | null> {
    this.#writes++;
    const written = session ? authSessionStorage.write(session) : authSessionStorage.remove();
    this.#see(session, false);
    await written;
    this.#announce();
    return session;
  }

  async #read(): Promise<KeptSession | null> {
    const began = this.#writes;
    const stored = await authSessionStorage.read();
    if (began !== this.#writes) return this.#read();
    this.#see(stored, true);
    return stored;
  }

  #see(session: KeptSession | null, elsewhere: boolean): void {
    if (JSON.stringify(session) === JSON.stringify(this.#known)) return;
    this.#known = session;
    this.#changed.emit(session, elsewhere);
  }

  async #call(
    method: string,
    path: string,
    body: object,
    session: SignInSession | null = null,
    timeoutMs = REQUEST_TIMEOUT_MS,
  ): Promise<unknown> {
    const { signInBase, signInKey } = buildSettings();
    const bearer = session?.access_token ?? signInKey;
    const response = await fetch(`${signInBase}${path}`, {
      method,
      headers: {
        Accept: 'application/json',
        'Content-Type': 'application/json',
        'X-Client-Info': 'dolva-desktop',
        ...(bearer ? { Authorization: `Bearer ${bearer}` } : {}),
      },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(timeoutMs),
    });
    const answer: unknown = await response.json().catch(() => null);
    if (!response.ok) {
      const message = readRefusal(answer)?.error.message;
      throw new SignInError(
        response.status,
        message ?? `The sign-in service responded with status ${response.status}.`,
        answer === null,
      );
    }
    return answer;
  }
}

const readRefusal = recordOf({ error: recordOf({ message: text }) });

function sessionIn(answer: unknown): KeptSession {
  const session = readSession(answer);
  // The response may be a proxy's web page. This must not sign the user out.
  if (!session) throw new SignInError(200, 'The sign-in service did not return a session.');
  return { ...session, expires_at: Date.now() + session.expires_in * 1000 };
}

function renewalTime(session: KeptSession): number {
  return session.expires_at - Math.min(RENEW_BEFORE_MS, session.expires_in * 250);
}

function isFresh(session: KeptSession): boolean {
  return Date.now() < renewalTime(session);
}

/**
 * Whether the service may have carried out a request whose response didn't arrive. A proxy then responds with
 * 502 or 504, and a response that breaks off contains no session.
 */
function isResponseLost(error: unknown): boolean {
  return !(error instanceof SignInError) || [200, 502, 504].includes(error.status);
}

/** Ignores errors for sessions that the service no longer knows: nothing is left to renew or to end. */
function ignoreFinal(error: unknown): null {
  if (error instanceof SignInError && error.isFinal) return null;
  throw error;
}

function reportFailure(error: unknown): void {
  console.error('The stored session could not be read', error);
}

let client: HostedAuthClient | null = null;

export function hostedAuthClient(): HostedAuthClient {
  client ??= new HostedAuthClient();
  return client;
}

export async function currentAccessToken(): Promise<string | null> {
  return (await hostedAuthClient().session())?.access_token ?? null;
}

/** Returns a new access token, or null if the session has ended. Rejects if the service can't be reached. */
export async function accessTokenAfter(refused: string | null): Promise<string | null> {
  return (await hostedAuthClient().renew(refused))?.access_token ?? null;
}
