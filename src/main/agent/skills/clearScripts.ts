import { existsSync, readdirSync, rmdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { placeIn } from '../../files/paths';
import { readManifest, removeManifest } from '../../files/skillsManifest';
import { STAGING } from './installScripts';

/** The functions below are synchronous, because the folder is also cleared while the app quits. */

/** Time in ms after which a lease expires. */
const LEASE_MS = 60_000;

export const closingMark = (root: string): string => join(root, '.closing');

/**
 * Returns the number of running scripts that need the folder. Each of them regularly touches a file in
 * `.leases`.
 */
export function liveLeases(root: string, now: number): number {
  const folder = join(root, '.leases');
  const leases = namesIn(folder).map((name) => statSync(join(folder, name), { throwIfNoEntry: false }));
  return leases.filter((lease) => lease && now - lease.mtimeMs < LEASE_MS).length;
}

/**
 * Removes the installed scripts. Returns false if scripts are still running; they are then asked to finish.
 */
export function clearScripts(root: string, now: number, keepsRevitExtension: boolean): boolean {
  const { files } = readManifest(root);
  const closing = closingMark(root);
  if (files.size === 0 && !existsSync(closing)) return true;
  writeFileSync(closing, '');
  if (liveLeases(root, now) > 0) return false;
  const packs = [...files.keys()].map((path) => path.replace(/\/.*/s, ''));
  for (const pack of new Set(packs)) removePack(root, pack, keepsRevitExtension);
  const staged = namesIn(root).filter((name) => name.startsWith(STAGING));
  for (const name of ['.backup', '.leases', '.scripts-version', ...staged]) removeAll(join(root, name));
  // Removed last, so that an interrupted removal is resumed later.
  removeManifest(root);
  rmSync(closing);
  return true;
}

/** Removes one entry of the folder, except for the extension that Revit may still load from it. */
export function removePack(root: string, name: string, keepsRevitExtension: boolean): void {
  const pack = join(root, name);
  if (name !== 'revit' || !keepsRevitExtension) {
    removeAll(pack);
    return;
  }
  for (const part of namesIn(pack)) if (part !== 'extension') removeAll(join(pack, part));
}

/** Removes a script and the folders that become empty. */
export function removeScript(root: string, path: string): void {
  rmSync(placeIn(root, path), { force: true });
  for (let folder = dirname(path); folder !== '.'; folder = dirname(folder)) {
    const place = placeIn(root, folder);
    if (existsSync(place) && namesIn(place).length === 0) rmdirSync(place);
  }
}

/** Returns the names in a folder, or an empty array if it doesn't exist. */
export function namesIn(folder: string): readonly string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

function removeAll(path: string): void {
  rmSync(path, { recursive: true, force: true, maxRetries: 2 });
}
