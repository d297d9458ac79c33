import type { SignInSession } from '../../../shared/protocol/rest';

export function sessionOf(user: string, token: string): SignInSession {
  return {
    access_token: token,
    refresh_token: `refresh-${user}`,
    expires_in: 3600,
    user: { id: user, email: `${user}@office.test`, user_metadata: { full_name: user } },
  };
}

/** Key of the stored session at the addresses of `fakeService`. */
export const SESSION_KEY = 'session:dolva-auth:https://service.test/auth/v1 https://service.test/api/v1';

/** Returns the session as it is stored in the settings. */
export function storedSession(session: SignInSession, expiresInMs = 3_600_000): string {
  return JSON.stringify({ ...session, expires_at: Date.now() + expiresInMs });
}
