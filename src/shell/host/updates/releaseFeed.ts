import { createHash, createPublicKey, verify } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { isRecord } from '../../../shared/isRecord';

export interface ReleaseFeed {
  /** URL of the folder with `latest.json`, which contains {`version`, `file`, `sha256`, `signature`}. */
  readonly address: string;
  /**
   * Ed25519 public key of the publisher (SPKI, Base64). Each release contains a signature of the text
   * "version sha256".
   */
  readonly publicKey: string;
}

export interface Release {
  readonly version: string;
  readonly file: URL;
  readonly sha256: string;
}

const RESPONSE_TIMEOUT_MS = 30_000;
/** Time in ms without any data after which a download is aborted. */
const SILENCE_MS = 30_000;
/** Maximum size of an update in bytes, many times that of any release. */
const MAX_UPDATE_BYTES = 4 * 1024 ** 3;

/**
 * Returns the latest release, or null if it isn't newer than this version. Throws if it isn't signed by the
 * publisher.
 */
export async function newerRelease(feed: ReleaseFeed, version: string): Promise<Release | null> {
  const address = new URL('latest.json', feed.address);
  const response = await fetch(address, { signal: AbortSignal.timeout(RESPONSE_TIMEOUT_MS) });
  if (!response.ok) throw new Error(`The release feed responded with status ${response.status}.`);
  const latest: unknown = await response.json();
  const { version: newest, file, sha256, signature } = isRecord(latest) ? latest : {};
  if (![newest, file, sha256, signature].every((field) => typeof field === 'string')) {
    throw new Error('The release feed is invalid.');
  }
  const release = { version: String(newest), file: new URL(String(file), address), sha256: String(sha256) };
  if (release.version.localeCompare(version, 'en', { numeric: true }) <= 0) return null;
  const key = createPublicKey({ key: Buffer.from(feed.publicKey, 'base64'), format: 'der', type: 'spki' });
  const signed = Buffer.from(`${release.version} ${release.sha256}`);
  if (!verify(null, signed, key, Buffer.from(String(signature), 'base64'))) {
    throw new Error('The update is not signed by its publisher.');
  }
  return release;
}

/** Whether a file is identical to a release, regardless of its version number. */
export async function isRelease(path: string, { sha256 }: Release): Promise<boolean> {
  const digest = createHash('sha256');
  await pipeline(createReadStream(path), digest);
  return digest.digest('hex') === sha256;
}

/** Downloads a release to a file. Throws if the file doesn't match the signed hash. */
export async function downloadRelease(
  { file, sha256 }: Release,
  path: string,
  onPercent: (percent: number) => void,
): Promise<void> {
  const digest = createHash('sha256');
  await pipeline(
    async function* () {
      for await (const chunk of contentOf(file, onPercent)) {
        digest.update(chunk);
        yield chunk;
      }
    },
    createWriteStream(path, { mode: 0o755, flush: true }),
  );
  if (digest.digest('hex') !== sha256) throw new Error('The downloaded update is damaged.');
}

async function* contentOf(file: URL, onPercent: (percent: number) => void): AsyncGenerator<Uint8Array> {
  const end = new AbortController();
  const silence = setTimeout(() => end.abort(), SILENCE_MS);
  let received = 0;
  let reported = 0;
  try {
    const response = await fetch(file, { signal: end.signal }).catch(interrupted);
    if (!response.ok || !response.body)
      throw new Error(`The server of the update responded with status ${response.status}.`);
    const size = Number(response.headers.get('content-length'));
    const reader = response.body.getReader();
    for (;;) {
      const { done, value } = await reader.read().catch(interrupted);
      if (done) return;
      silence.refresh();
      received += value.length;
      if (received > MAX_UPDATE_BYTES) throw new Error('The update is too large.');
      const percent = Math.floor((received / size) * 100);
      if (percent > reported && percent <= 100) {
        reported = percent;
        onPercent(percent);
      }
      yield value;
    }
  } finally {
    clearTimeout(silence);
    end.abort();
  }
}

function interrupted(cause: unknown): never {
  throw new Error('The download was interrupted.', { cause });
}
