import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import type { Place } from '../../shared/pageWire';
import { answersWithin } from '../answering';
import { kindAt } from '../kindAt';
import { exportRegistry } from '../registry';
import type { ShellApp } from '../shell';

const DRIVE_MS = 1000;
const LETTERS = [...'CDEFGHIJKLMNOPQRSTUVWXYZAB'];

const computerPlace = (name: string, path: string): Place => ({ name, path, kind: 'computer' });

/** Returns the places that file dialogs offer as starting points. */
export async function findPlaces(
  platform: NodeJS.Platform,
  { home, desktop, documents, downloads }: ShellApp['folders'],
): Promise<readonly Place[]> {
  const own = (path: string, kind: Place['kind']): Place => ({ name: basename(path), path, kind });
  const usual: readonly Place[] = [
    { name: 'Home', path: home, kind: 'home' },
    own(desktop, 'desktop'),
    own(documents, 'documents'),
    own(downloads, 'downloads'),
  ];
  const exists = await Promise.all(usual.map(({ path }) => isFolderSoon(path)));
  return [
    ...usual.filter(
      ({ path }, index) => exists[index] && usual.findIndex((other) => other.path === path) === index,
    ),
    ...(await findDisks(platform, home)),
  ];
}

async function findDisks(platform: NodeJS.Platform, home: string): Promise<readonly Place[]> {
  if (platform === 'darwin') return macDisks(home);
  if (platform !== 'win32') return [computerPlace('Computer', parse(home).root)];
  return windowsDrives(await exportRegistry('HKCU\\Network'));
}

/**
 * Returns the drives of a Windows computer. Network drives are listed without a check, because an unreachable
 * one would occupy one of Node's threads for minutes. Other drives are checked one by one, until one
 * doesn't respond. `network` is the exported registry key with the network drives.
 */
export async function windowsDrives(network: string, answers = isFolderSoon): Promise<readonly Place[]> {
  const mapped = [...network.matchAll(/\\Network\\([A-Z])\]/gi)].map(([, letter]) => letter?.toUpperCase());
  const found: string[] = [];
  let isStuck = false;
  for (const letter of LETTERS) {
    if (mapped.includes(letter)) {
      found.push(letter);
      continue;
    }
    if (isStuck) continue;
    const isThere = await answers(`${letter}:\\`);
    if (isThere !== false) found.push(letter);
    isStuck = isThere === null;
  }
  return found.sort().map((letter) => computerPlace(`${letter}:`, `${letter}:\\`));
}

/** Returns the computer, its other disks and servers, and the folders of cloud services. */
export async function macDisks(home: string, volumes = '/Volumes'): Promise<readonly Place[]> {
  const library = join(home, 'Library');
  const iCloud = join(library, 'Mobile Documents', 'com~apple~CloudDocs');
  const inside = async (folder: string) => {
    const entries = await readdir(folder, { withFileTypes: true }).catch((): Dirent[] => []);
    // Excludes links: the system disk appears here as a link to the root.
    return entries.flatMap((entry) =>
      entry.isDirectory() ? computerPlace(entry.name, join(folder, entry.name)) : [],
    );
  };
  return [
    computerPlace('Computer', '/'),
    ...(await inside(volumes)),
    ...((await isFolderSoon(iCloud)) ? [computerPlace('iCloud Drive', iCloud)] : []),
    ...(await inside(join(library, 'CloudStorage'))),
  ];
}

/** Whether a path is a folder, or null if its drive doesn't respond in time. */
async function isFolderSoon(path: string): Promise<boolean | null> {
  return (await answersWithin(path, DRIVE_MS)) ? (await kindAt(path)) === 'folder' : null;
}
