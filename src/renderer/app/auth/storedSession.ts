import type { SignInSession } from '../../../shared/protocol/rest';
import { maybe, number, or, recordOf, text } from '../../../shared/read';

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

/** The core stores entries with the prefix `session:` separately from the settings and never logs them. */
const KEY = 'session:dolva-auth';

export const authSessionStorage = {
  async read(): Promise<KeptSession | null> {
    const stored = await dolva.store.get(KEY);
    return typeof stored === 'string' ? parse(stored) : null;
  },
  write: (session: KeptSession) => dolva.store.set(KEY, JSON.stringify(session)),
  remove: () => dolva.store.delete(KEY),
};

function parse(stored: string): KeptSession | null {
  try {
    return readStored(JSON.parse(stored)) ?? null;
  } catch {
    return null;
  }
}
