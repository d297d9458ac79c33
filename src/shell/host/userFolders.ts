import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { exportRegistrySync } from '../registry';

export interface UserFolders {
  readonly desktop: string;
  readonly documents: string;
  readonly downloads: string;
}

type FolderName = keyof UserFolders;

const STANDARD: Readonly<Record<FolderName, string>> = {
  desktop: 'Desktop',
  documents: 'Documents',
  downloads: 'Downloads',
};
const REGISTRY_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
const REGISTRY_NAMES: Readonly<Record<FolderName, string>> = {
  desktop: 'Desktop',
  documents: 'Personal',
  downloads: '{374DE290-123F-4565-9164-39C4925E467B}',
};

/**
 * Returns the actual locations of the user's folders. Users may have moved them to other disks, and their
 * names are localized.
 */
export function findUserFolders(
  platform: NodeJS.Platform,
  home: string,
  env: NodeJS.ProcessEnv,
): UserFolders {
  const found = foldersOf(platform, home, env);
  const place = (name: FolderName) => found[name] || join(home, STANDARD[name]);
  return { desktop: place('desktop'), documents: place('documents'), downloads: place('downloads') };
}

function foldersOf(platform: NodeJS.Platform, home: string, env: NodeJS.ProcessEnv): Partial<UserFolders> {
  try {
    if (platform === 'win32') return foldersInRegistry(exportRegistrySync(REGISTRY_KEY), env);
    if (platform === 'darwin') return {};
    const settings = env.XDG_CONFIG_HOME || join(home, '.config');
    return foldersInSettings(readFileSync(join(settings, 'user-dirs.dirs'), 'utf8'), home);
  } catch {
    // The settings don't exist or can't be read, so the default locations are used.
    return {};
  }
}

/** Parses the settings file of Linux desktops, with lines such as `XDG_DOCUMENTS_DIR="$HOME/Dokumente"`. */
export function foldersInSettings(text: string, home: string): Partial<UserFolders> {
  const place = (name: FolderName) => {
    const line = new RegExp(
      `^\\s*XDG_${name === 'downloads' ? 'DOWNLOAD' : name.toUpperCase()}_DIR="(.+)"`,
      'm',
    );
    const [, written] = line.exec(text) ?? [];
    return written?.replace(/^\$HOME(?=\/|$)/, home).replace(/\\(.)/g, '$1');
  };
  return withoutGaps(place);
}

/**
 * Parses the output of `reg export`, which writes plain strings in quotes and strings with variables as
 * bytes.
 */
export function foldersInRegistry(text: string, env: NodeJS.ProcessEnv): Partial<UserFolders> {
  const lines = text.replace(/\\\r?\n\s*/g, '').split(/\r?\n/);
  const place = (name: FolderName) => {
    const start = `"${REGISTRY_NAMES[name]}"=`;
    const value = lines.find((line) => line.startsWith(start))?.slice(start.length);
    if (value?.startsWith('"')) return value.slice(1, -1).replace(/\\(.)/g, '$1');
    const [, bytes] = /^hex\(2\):([\da-f,]+)$/.exec(value ?? '') ?? [];
    if (bytes === undefined) return undefined;
    const path = Buffer.from(bytes.replaceAll(',', ''), 'hex').toString('utf16le').replaceAll('\0', '');
    return path.replace(/%([^%]+)%/g, (whole, variable: string) => env[variable] ?? whole);
  };
  return withoutGaps(place);
}

function withoutGaps(place: (name: FolderName) => string | undefined): Partial<UserFolders> {
  const names = ['desktop', 'documents', 'downloads'] as const;
  return Object.fromEntries(
    names.flatMap((name) => {
      const path = place(name);
      return path ? [[name, path]] : [];
    }),
  );
}
