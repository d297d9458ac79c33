import { Notice } from '../shared/lifecycle';

/** The hosted service, as the core itself asks it: in the name of the user whom the pages have signed in. */
export interface Backend {
  /** Takes the token from a page. Anything but a text that says something signs out. */
  setAccessToken(token: unknown): void;
  currentAccessToken(): string | null;
  /** Told each time a page hands over its token, and with null at a sign-out. */
  onAccessToken(listener: (token: string | null) => void): void;
  /** Asks for a path below the service's REST root; null while nobody is signed in. */
  askBackend(path: string, request?: RequestInit): Promise<Response | null>;
}

const noAddress = async (): Promise<string> => {
  throw new Error('No hosted service is set up.');
};

export function createBackend(addressOf = noAddress): Backend {
  const changed = new Notice<[token: string | null]>();
  let current: string | null = null;
  return {
    setAccessToken(token) {
      current = typeof token === 'string' && token !== '' ? token : null;
      changed.emit(current);
    },
    currentAccessToken: () => current,
    onAccessToken: changed.on,
    async askBackend(path, request = {}) {
      if (current === null) return null;
      const headers = { ...request.headers, Authorization: `Bearer ${current}` };
      return fetch(`${await addressOf()}/${path}`, { ...request, headers });
    },
  };
}
