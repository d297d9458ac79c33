import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach } from 'vitest';
import { sha256Of } from '../../../../node/sha256';

const ends: (() => void)[] = [];
afterEach(() => {
  for (const end of ends.splice(0)) end();
});

const ORIGIN = 'https://releases.test';

export type ReleaseAnswer = { readonly status?: number; readonly location?: string; readonly body?: Buffer };

/** Returns the content of a released file, which is long enough to be accepted. */
export const releaseFile = (name: string, begin = '') => Buffer.from(begin + name.repeat(60));

/**
 * Serves a release until the test ends, and records the requested paths. `answers` replaces responses with
 * faulty ones.
 */
export async function serveRelease(names: readonly string[], answers: Record<string, ReleaseAnswer> = {}) {
  const asked: string[] = [];
  const files = new Map(
    names.map((name) => [`/v1/${name}`, releaseFile(name, name.endsWith('.zip') ? 'PK' : '')]),
  );
  const server = createServer(({ url = '' }, response) => {
    asked.push(url);
    const { status = 200, location, body = files.get(url) } = answers[url] ?? {};
    response.writeHead(body || location ? status : 404, location ? { location } : {}).end(body);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  ends.push(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  const digests = [...files].map(([path, bytes]) => `${sha256Of(bytes)}  ${path.slice('/v1/'.length)}`);
  return {
    asked,
    release: { address: `${ORIGIN}/v1`, digests: digests.join('\n') },
    /** Sends requests for the release's address to the local server. */
    fetch: (address: string | URL | Request, options?: RequestInit) =>
      fetch(String(address).replace(ORIGIN, `http://127.0.0.1:${port}`), options),
  };
}
