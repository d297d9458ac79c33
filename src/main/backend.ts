import { Notice, Owner } from '../shared/lifecycle';

const RENEWED_WITHIN_MS = 15_000;

/** The hosted service, as the core itself asks it: in the name of the user whom the pages have signed in. */
export interface Backend {
  /** Takes the token from a page. Anything but a text that says something signs out. */
  setAccessToken(token: unknown): void;
  currentAccessToken(): string | null;
  /** Told each time a page hands over its token, and with null at a sign-out. */
  onAccessToken(listener: (token: string | null) => void): void;
  /**
   * Asks for a path below the service's REST root, once more when the token has run out meanwhile; null while
   * nobody is signed in.
   */
  askBackend(path: string, request?: RequestInit): Promise<Response | null>;
}

const noAddress = async (): Promise<string> => {
  throw new Error('No hosted service is set up.');
};

/**
 * @param askForToken has a page renew the refused token, which hands over what it has afterwards; false when
 *   there is no page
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
