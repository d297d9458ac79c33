import { existsSync } from 'node:fs';
import { chmod, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256Of } from '../../../node/sha256';
import { REQUIRED_ARCHICAD_PLUGIN } from '../../../shared/cad/archicad/plugin';
import { moveOver } from '../../files/replaceFile';
import { causeOf } from '../../files/webReads';
import { errorOutputOf, type RunProcess } from '../../os/process';

/** Download address and checksums of the required version of the add-on. */
export interface AddonRelease {
  /** URL of the release's folder, to which file names are appended. */
  readonly address: string;
  /** Output of sha256sum for the files of the release. */
  readonly digests: string;
}

/** Defined by the build. */
declare const __ARCHICAD_ADDON_RELEASE__: AddonRelease | undefined;

export const ADDON_RELEASE: AddonRelease =
  typeof __ARCHICAD_ADDON_RELEASE__ === 'undefined'
    ? { address: '', digests: '' }
    : __ARCHICAD_ADDON_RELEASE__;

export interface AddonSource {
  readonly platform: NodeJS.Platform;
  readonly runProcess: RunProcess;
  readonly release: AddonRelease;
  readonly fetch: typeof fetch;
}

const DOWNLOAD_MS = 120_000;
const UNPACK_MS = 120_000;
const MAX_REDIRECTS = 10;
const MIN_BYTES = 1000;
const HEADERS = { 'User-Agent': 'Dolva', Accept: 'application/octet-stream' };

/** Returns the path of the add-on for a version of Archicad, and downloads it first if necessary. */
export async function fetchAddonBundle(source: AddonSource, library: string, version: number) {
  const isMac = source.platform === 'darwin';
  const name = `DolvaArchicad_AC${version}_${isMac ? 'Mac' : 'Win'}`;
  const file = isMac ? `${name}.bundle` : `${name}.apx`;
  const folder = join(library, `AC${version}`);
  const kept = join(folder, file);
  // The checksum of a Mac release is that of its archive, so the unpacked bundle can't be checked. On
  // Windows, the file is checked again before an administrator installs it.
  const digest = isMac ? null : digestIn(source.release.digests, file);
  if (existsSync(kept) && (digest === null || sha256Of(await readFile(kept)) === digest)) return kept;

  const staging = join(library, `.tmp-AC${version}`);
  await rm(staging, { recursive: true, force: true });
  await mkdir(staging, { recursive: true });
  try {
    if (isMac) {
      const archive = join(staging, `${name}.zip`);
      await writeFile(archive, await download(source, `${name}.zip`));
      const unpacked = await source.runProcess({
        file: 'ditto',
        args: ['-x', '-k', archive, staging],
        timeoutMs: UNPACK_MS,
      });
      if (unpacked.exit_code !== 0) {
        throw new Error(`Could not unpack Dolva’s Archicad plugin. ${errorOutputOf(unpacked)}`);
      }
      await rm(archive);
    } else {
      await writeFile(join(staging, file), await download(source, file));
    }
    if (!existsSync(join(staging, file))) {
      throw new Error(`The Archicad plugin archive did not contain ${file}.`);
    }
    const program = join(staging, file, 'Contents/MacOS', name);
    if (isMac && existsSync(program)) await chmod(program, 0o755);
    await rm(folder, { recursive: true, force: true });
    await moveOver(staging, folder);
  } finally {
    await rm(staging, { recursive: true, force: true });
  }
  return kept;
}

/**
 * Downloads a file of the release. Archicad will run it, so only a file with the expected checksum is
 * accepted.
 */
async function download({ release, fetch }: AddonSource, name: string): Promise<Uint8Array> {
  const expected = digestIn(release.digests, name);
  if (!release.address || !expected) {
    throw new Error(
      `This build of Dolva can’t download its Archicad plugin (${name}). Install a released version.`,
    );
  }
  const failed = `Could not download Dolva's Archicad plugin ${REQUIRED_ARCHICAD_PLUGIN}`;
  const address = `${release.address.replace(/\/$/, '')}/${name}`;
  const { ok, status, bytes } = await read(fetch, address).catch((error: unknown) => {
    throw new Error(`${failed}. ${causeOf(error).message}`);
  });
  if (!ok) throw new Error(`${failed} (HTTP ${status}).`);
  if (bytes.length < MIN_BYTES) throw new Error('The Archicad plugin download was empty.');
  if (name.endsWith('.zip') && !(bytes[0] === 0x50 && bytes[1] === 0x4b)) {
    throw new Error('The Archicad plugin download was not an archive.');
  }
  if (sha256Of(bytes) !== expected) {
    throw new Error(
      `${failed}. The downloaded file isn’t the released one. Try another network, or update Dolva.`,
    );
  }
  return bytes;
}

function digestIn(digests: string, name: string): string | null {
  const lines = digests.matchAll(/\b([0-9a-f]{64})\s+\*?(\S+)/gi);
  const [, digest] = [...lines].find(([, , file]) => file === name) ?? [];
  return digest?.toLowerCase() ?? null;
}

/** Follows redirects itself, because each of them has to be checked for https. */
async function read(get: typeof fetch, address: string) {
  const signal = AbortSignal.timeout(DOWNLOAD_MS);
  let url = new URL(address);
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects += 1) {
    if (url.protocol !== 'https:') throw new Error(`${url.origin} is not a secure address (https).`);
    const response = await get(url, { redirect: 'manual', headers: HEADERS, signal });
    const { ok, status, headers } = response;
    const next = status >= 300 && status < 400 && headers.get('location');
    if (!next) return { ok, status, bytes: new Uint8Array(await response.arrayBuffer()) };
    await response.body?.cancel();
    url = new URL(next, url);
  }
  throw new Error('The server redirected too many times.');
}
