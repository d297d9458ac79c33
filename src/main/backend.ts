import { Notice, Owner } from '../shared/lifecycle';

const RENEWED_WITHIN_MS = 15_000;

/** Sends requests of the core to the hosted service, on behalf of the user who is signed in. */
export interface Backend {
  /** Stores the access token that a page sends. Anything but a non-empty string signs the user out. */
  setAccessToken(token: unknown): void;
  currentAccessToken(): string | null;
  /** Calls the listener each time a page sends its token, and with null when the user signs out. */
  onAccessToken(listener: (token: string | null) => void): void;
  /**
   * Sends a request to a path below the service's REST root, and repeats it with a new token if the old one
   * has expired. Returns null if the user isn't signed in.
   */
  askBackend(path: string, request?: RequestInit): Promise<Response | null>;
}

const noAddress = async (): Promise<string> => {
  throw new Error('No hosted service is set up.');
};

/**
 * @param askForToken asks a page to renew the refused token and to send the new one; returns false if no page
 * is open
 */
export function createBackend(
  addressOf = noAddress,
  askForToken: (refused: string) => boolean = () => false,
): Backend {
  const changed = new Notice<[token: string | null]>();
  let current: string | null = null;

  const renewed = (refused: string): Promise<string | null> =>
    new Promise((resolve) => {
      const wait = new Owner('renewal of the token');
      const end = (token: string | null) => {
        wait.end();
        resolve(token === refused ? null : token);
      };
      wait.own(changed.on(end));
      const timer = setTimeout(end, RENEWED_WITHIN_MS, null);
      wait.own(() => clearTimeout(timer));
      if (current !== refused || !askForToken(refused)) end(current);
    });

  return {
    setAccessToken(token) {
      current = typeof token === 'string' && token !== '' ? token : null;
      changed.emit(current);
    },
    currentAccessToken: () => current,
    onAccessToken: changed.on,
    async askBackend(path, request = {}) {
      const token = current;
      if (token === null) return null;
      const address = `${await addressOf()}/${path}`;
      const send = (bearer: string) =>
        fetch(address, { ...request, headers: { ...request.headers, Authorization: `Bearer ${bearer}` } });
      const response = await send(token);
      if (response.status !== 401) return response;
      const next = await renewed(token);
      return next === null ? response : send(next);
    },
  };
}
