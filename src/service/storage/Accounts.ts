import { randomBytes, randomUUID } from 'node:crypto';
import { sha256Of } from '../../node/sha256';
import { inTransaction } from '../../node/sqlite';
import type { SignInSession } from '../../shared/protocol/rest';
import type { ServiceDatabase } from './database';

const ACCESS_MS = 60 * 60_000;
const REFRESH_MS = 60 * 24 * 60 * 60_000;

export interface User {
  readonly id: string;
  readonly email: string;
  readonly full_name: string | null;
}

/** User and session of a request. */
export interface Caller {
  readonly user: User;
  readonly sessionId: string;
  /** Time at which the caller's access token expires. */
  readonly expiresAt: number;
}

type TokenKind = 'access' | 'refresh';

interface CallerRow extends User {
  readonly session_id: string;
  readonly expires_at: number;
}

/** Stores users and their sessions. Only hashes of tokens are stored. */
export class Accounts {
  readonly #database: ServiceDatabase;
  readonly #accessMs: number;

  constructor(database: ServiceDatabase, accessMs = ACCESS_MS) {
    this.#database = database;
    this.#accessMs = accessMs;
  }

  /** Signs in the user who has proved to own an e-mail address. Creates an account if there is none. */
  signIn(email: string): SignInSession {
    return inTransaction(this.#database, () => {
      this.#database.prepare('DELETE FROM sessions WHERE id NOT IN (SELECT session_id FROM tokens)').run();
      this.#database
        .prepare('INSERT INTO users (id, email) VALUES (?, ?) ON CONFLICT DO NOTHING')
        .run(randomUUID(), email);
      const user = this.#database
        .prepare<[string], User>('SELECT id, email, full_name FROM users WHERE email = ?')
        .get(email);
      if (!user) throw new Error('The account was not stored.');
      const sessionId = randomUUID();
      this.#database.prepare('INSERT INTO sessions (id, user_id) VALUES (?, ?)').run(sessionId, user.id);
      return this.#session({ user, sessionId });
    });
  }

  callerOf(accessToken: string): Caller | null {
    return this.#callerOf('access', accessToken);
  }

  /**
   * Returns a session with a new access token. The refresh token stays the same, because several windows
   * share it and may renew the session at the same time.
   */
  renew(refreshToken: string): SignInSession | null {
    const caller = this.#callerOf('refresh', refreshToken);
    if (!caller) return null;
    this.#database
      .prepare('UPDATE tokens SET expires_at = ? WHERE hash = ?')
      .run(Date.now() + REFRESH_MS, sha256Of(refreshToken));
    return this.#session(caller, refreshToken);
  }

  rename({ user, sessionId }: Caller, fullName: string): SignInSession {
    this.#database.prepare('UPDATE users SET full_name = ? WHERE id = ?').run(fullName, user.id);
    return this.#session({ user: { ...user, full_name: fullName }, sessionId });
  }

  signOut({ sessionId }: Caller): void {
    this.#database.prepare('DELETE FROM sessions WHERE id = ?').run(sessionId);
  }

  #session({ user, sessionId }: Omit<Caller, 'expiresAt'>, refreshToken?: string): SignInSession {
    const name = user.full_name === null ? {} : { full_name: user.full_name, display_name: user.full_name };
    return {
      access_token: this.#issue(sessionId, 'access', this.#accessMs),
      refresh_token: refreshToken ?? this.#issue(sessionId, 'refresh', REFRESH_MS),
      expires_in: this.#accessMs / 1000,
      user: { id: user.id, email: user.email, user_metadata: name },
    };
  }

  #issue(sessionId: string, kind: TokenKind, lifetimeMs: number): string {
    this.#database.prepare('DELETE FROM tokens WHERE expires_at <= ?').run(Date.now());
    const token = randomBytes(32).toString('base64url');
    this.#database
      .prepare('INSERT INTO tokens (hash, session_id, kind, expires_at) VALUES (?, ?, ?, ?)')
      .run(sha256Of(token), sessionId, kind, Date.now() + lifetimeMs);
    return token;
  }

  #callerOf(kind: TokenKind, token: string): Caller | null {
    const row = this.#database
      .prepare<[string, TokenKind, number], CallerRow>(
        `SELECT users.id, email, full_name, session_id, expires_at
         FROM tokens JOIN sessions ON sessions.id = session_id JOIN users ON users.id = user_id
         WHERE hash = ? AND kind = ? AND expires_at > ?`,
      )
      .get(sha256Of(token), kind, Date.now());
    if (!row) return null;
    const { session_id, expires_at, ...user } = row;
    return { user, sessionId: session_id, expiresAt: expires_at };
  }
}
