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
const contents = new Map<string, Promise<StarterContent>>();

/**
 * Returns the available starter files, or null if the service can't be reached. The next call then tries
 * again.
 */
export function templateIndex(): Promise<Index | null> {
  index ??= backendApi.projectTemplates.list().then(indexOf, () => {
    index = null;
    return null;
  });
  return index;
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
export function starterContent(ext: string, version?: number): Promise<StarterContent> {
  const key = contentKey(ext, version);
  const known = contents.get(key);
  if (known) return known;
  const content = download(ext, version).catch(() => FAILED);
  contents.set(key, content);
  void content.then(({ kind }) => kind === 'failed' && contents.delete(key));
  return content;
}

async function download(ext: string, version?: number): Promise<StarterContent> {
  const known = await templateIndex();
  if (!known) return FAILED;
  const expected = known.get(contentKey(ext, version));
  if (!expected) return { kind: 'none' };
  const bytes = await backendApi.projectTemplates.download(ext, version, AbortSignal.timeout(DOWNLOAD_MS));
  const isWhole = bytes.length === expected.size && (await sha256(bytes)) === expected.sha256;
  return isWhole ? { kind: 'ready', bytes } : FAILED;
}

async function sha256(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}
