import type { SignInSession } from '../../../shared/protocol/rest';
import { maybe, number, or, recordOf, text } from '../../../shared/read';
import { buildSettings, isServiceLocal } from '../buildSettings';

export interface KeptSession extends SignInSession {
  /** Time of expiry in ms, by the clock of this computer. */
  readonly expires_at: number;
}

const SESSION = {
  access_token: text,
  refresh_token: text,
  expires_in: or(number, 3600),
  user: recordOf<SignInSession['user']>({
    id: text,
    email: or(text, ''),
    user_metadata: or(
      recordOf<SignInSession['user']['user_metadata']>({ full_name: maybe(text), display_name: maybe(text) }),
      {},
    ),
  }),
};

/** Reads a session from a response of the sign-in service. */
export const readSession = recordOf<SignInSession>(SESSION);
const readStored = recordOf<KeptSession>({ ...SESSION, expires_at: number });

export const authSessionStorage = {
  async read(): Promise<KeptSession | null> {
    const stored = await dolva.store.get(sessionKey());
    return typeof stored === 'string' ? parse(stored) : null;
  },
  write: (session: KeptSession) => dolva.store.set(sessionKey(), JSON.stringify(session)),
  remove: () => dolva.store.delete(sessionKey()),
};

/**
 * Returns the key of the session at the current service. Each service has its own, because a service that
 * receives the tokens of another one could act as the user there. The port of the local service changes, so
 * its key contains no address. The core stores entries with the prefix `session:` separately from the settings
 * and never logs them.
 */
function sessionKey(): string {
  const { signInBase, backendBase } = buildSettings();
  return `session:dolva-auth:${isServiceLocal() ? 'local' : `${signInBase} ${backendBase}`}`;
}

function parse(stored: string): KeptSession | null {
  try {
    return readStored(JSON.parse(stored)) ?? null;
  } catch {
    return null;
  }
}
