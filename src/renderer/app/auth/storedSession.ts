import { isRecord } from '../../../shared/isRecord';
import type { SignInSession } from '../../../shared/protocol/rest';

export interface KeptSession extends SignInSession {
  /** This machine's clock, in milliseconds. */
  readonly expires_at: number;
}

/** The core keeps `session:` entries apart from the settings, and never logs them. */
const KEY = 'session:dolva-auth';

export const authSessionStorage = {
  async read(): Promise<KeptSession | null> {
    const text = await dolva.store.get(KEY);
    return typeof text === 'string' ? parse(text) : null;
  },
  write: (session: KeptSession) => dolva.store.set(KEY, JSON.stringify(session)),
  remove: () => dolva.store.delete(KEY),
};

function parse(text: string): KeptSession | null {
  try {
    const value: unknown = JSON.parse(text);
    if (!isRecord(value) || !isRecord(value.user)) return null;
    const whole =
      typeof value.access_token === 'string' &&
      typeof value.refresh_token === 'string' &&
      typeof value.expires_at === 'number' &&
      typeof value.user.id === 'string';
    // The members that decide anything were just checked.
    return whole ? (value as unknown as KeptSession) : null;
  } catch {
    return null;
  }
}
