import { existsSync, readdirSync, rmdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { STAGING } from './installScripts';
import { readManifest, removeManifest } from './manifest';
import { placeIn } from './scriptEntries';

/** All of this is synchronous, since the folder is also cleared while the app quits. */

const LEASE_MS = 60_000;

export const closingMark = (root: string): string => join(root, '.closing');

/** How many running scripts need the folder: each keeps a file fresh as long as it does. */
export function liveLeases(root: string, now: number): number {
  const folder = join(root, '.leases');
  const leases = namesIn(folder).map((name) => statSync(join(folder, name), { throwIfNoEntry: false }));
  return leases.filter((lease) => lease && now - lease.mtimeMs < LEASE_MS).length;
}

/** Takes away what was installed. False while scripts still run; they are told that the folder has to go. */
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
  // These two last, so that a clearing that breaks off is taken up again.
  removeManifest(root);
  rmSync(closing);
  return true;
}

/** Takes away one entry of the folder. Revit may still load its extension from there. */
export function removePack(root: string, name: string, keepsRevitExtension: boolean): void {
  const pack = join(root, name);
  if (name !== 'revit' || !keepsRevitExtension) {
    removeAll(pack);
    return;
  }
  for (const part of namesIn(pack)) if (part !== 'extension') removeAll(join(pack, part));
}

/** Takes away a script, and the folders that it leaves empty. */
export function removeScript(root: string, path: string): void {
  rmSync(placeIn(root, path), { force: true });
  for (let folder = dirname(path); folder !== '.'; folder = dirname(folder)) {
    const place = placeIn(root, folder);
    if (existsSync(place) && namesIn(place).length === 0) rmdirSync(place);
  }
}

/** Empty where there is no folder. */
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
