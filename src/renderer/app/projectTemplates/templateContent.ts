import type { TemplateContent, TemplateIndex } from '../../../shared/protocol/rest';
import { backendApi } from '../backend/api';

export type StarterContent =
  | { readonly kind: 'ready'; readonly bytes: Uint8Array }
  /** The service has no starter file of this type. */
  | { readonly kind: 'none' }
  | { readonly kind: 'failed' };

type Index = ReadonlyMap<string, TemplateContent>;

const DOWNLOAD_MS = 120_000;
const FAILED: StarterContent = { kind: 'failed' };

let index: Promise<Index | null> | null = null;
/** Downloaded files, keyed by checksum. Null stands for a file that didn't match its checksum. */
const downloads = new Map<string, Promise<Uint8Array | null>>();

/**
 * Returns the available starter files, or null if the service can't be reached. The next call then tries
 * again.
 */
function templateIndex(): Promise<Index | null> {
  return index ?? refreshTemplateIndex();
}

/**
 * Reads the list of starter files again, because the service may have replaced some of them. Returns the
 * previous list if the service can't be reached.
 */
export function refreshTemplateIndex(): Promise<Index | null> {
  const previous = index;
  const refreshed = backendApi.projectTemplates.list().then(indexOf, async () => {
    const known = await previous;
    if (!known && index === refreshed) index = null;
    return known;
  });
  index = refreshed;
  return refreshed;
}

/** Returns a key such as `pln`, or `pln@28` for one version of the program. */
export function contentKey(ext: string, version?: number): string {
  return version === undefined ? ext.toLowerCase() : `${ext.toLowerCase()}@${version}`;
}

function indexOf({ items, versioned }: TemplateIndex): Index {
  return new Map([
    ...items.map((item) => [contentKey(item.ext), item] as const),
    ...versioned.map((item) => [contentKey(item.ext, item.version), item] as const),
  ]);
}

/**
 * Returns the content of a starter file. Downloads it once and shares running downloads. Failed downloads are
 * retried on the next call.
 */
export async function starterContent(ext: string, version?: number): Promise<StarterContent> {
  // A file that doesn't match the list may have been replaced since, so the list is read again once.
  for (const listed of [templateIndex, refreshTemplateIndex]) {
    const known = await listed();
    if (!known) return FAILED;
    const expected = known.get(contentKey(ext, version));
    if (!expected) return { kind: 'none' };
    try {
      const bytes = await download(expected, ext, version);
      if (bytes) return { kind: 'ready', bytes };
    } catch {
      return FAILED;
    }
  }
  return FAILED;
}

function download(expected: TemplateContent, ext: string, version?: number): Promise<Uint8Array | null> {
  const known = downloads.get(expected.sha256);
  if (known) return known;
  const started = downloadOnce(expected, ext, version);
  downloads.set(expected.sha256, started);
  const forget = () => downloads.delete(expected.sha256);
  started.then((bytes) => bytes ?? forget(), forget);
  return started;
}

/** Returns null if the file doesn't match its entry in the list. */
async function downloadOnce(
  { size, sha256 }: TemplateContent,
  ext: string,
  version?: number,
): Promise<Uint8Array | null> {
  const bytes = await backendApi.projectTemplates.download(ext, version, AbortSignal.timeout(DOWNLOAD_MS));
  return bytes.length === size && (await sha256Of(bytes)) === sha256 ? bytes : null;
}

async function sha256Of(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}
