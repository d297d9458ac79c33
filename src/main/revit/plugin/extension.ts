import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { sha256Of } from '../../../node/sha256';
import { isRecord } from '../../../shared/isRecord';
import { fieldsOf, textOr } from '../../../shared/read';
import type { Backend } from '../../backend';
import { isSafeRelativePath, placeIn } from '../../files/paths';
import { replaceFile } from '../../files/replaceFile';
import { causeOf } from '../../files/webReads';
import { syncFolderTree } from './syncFolderTree';

/** Returns the folder that is registered with pyRevit, which loads the extension folder inside it. */
export const revitExtensionRoot = (userData: string) => join(userData, 'plugins', 'revit', 'extension');
export const revitExtensionFolder = (userData: string) =>
  join(revitExtensionRoot(userData), 'Dolva.extension');
export const hasRevitExtension = (userData: string) =>
  existsSync(join(revitExtensionFolder(userData), 'startup.py'));

/**
 * Downloads the extension from the hosted service, unless the installed one is current. Returns whether
 * anything changed. Throws if the download fails or is damaged, and then leaves the installed files as they
 * were.
 */
export async function downloadRevitExtension(
  { askBackend }: Pick<Backend, 'askBackend'>,
  userData: string,
): Promise<boolean> {
  const root = revitExtensionRoot(userData);
  const versionFile = join(root, '.dolva-extension-version');
  // A virus scanner or a clean-up may have deleted the files but not the version.
  const known = hasRevitExtension(userData) ? await readFile(versionFile, 'utf8').catch(() => '') : '';
  const address = `plugins/revit/extension?known=${encodeURIComponent(known.trim())}`;
  const response = await askBackend(address).catch((error: unknown) => {
    throw causeOf(error);
  });
  if (!response) throw new Error('Sign in to Dolva to get the Revit extension.');
  if (response.status === 404)
    throw new Error('This installation of Dolva has no service that provides the Revit extension.');
  if (!response.ok) throw new Error(`The server answered HTTP ${response.status}.`);
  const reply: unknown = await response.json().catch(() => null);
  if (!isRecord(reply) || !Array.isArray(reply.files)) {
    throw new Error('The server sent something that is not a Revit extension.');
  }
  if (reply.files.length === 0) return false;

  const staging = await mkdtemp(join(tmpdir(), 'dolva-revit-'));
  try {
    for (const file of reply.files) await stage(staging, fieldsOf(file));
    const { failed } = await syncFolderTree(staging, root);
    if (failed > 0) throw new Error(`${failed} extension files could not be updated.`);
    const version = textOr(reply.version, '');
    await replaceFile(versionFile, Buffer.from(`${version}\n`));
    return true;
  } finally {
    await rm(staging, { recursive: true, force: true }).catch(() => {});
  }
}

/** Writes one file of the download. Its path and checksum are checked, because Revit will run it. */
async function stage(folder: string, file: Readonly<Record<string, unknown>>): Promise<void> {
  const { path, content_b64, sha256 } = file;
  const bytes = Buffer.from(textOr(content_b64, ''), 'base64');
  if (!isSafeRelativePath(path) || sha256Of(bytes) !== sha256) {
    throw new Error(`The download of ${path} is damaged.`);
  }
  const place = placeIn(folder, path);
  await mkdir(dirname(place), { recursive: true });
  await writeFile(place, bytes);
}
