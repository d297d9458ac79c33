import { extname, isAbsolute, relative, sep } from 'node:path';

/** In lower case and without its dot; empty where there is none. */
export function extensionOf(path: string): string {
  return extname(path).slice(1).toLowerCase();
}

/**
 * Returns the form in which paths are compared, and nothing else: macOS and Windows take letters in either case for the
 * same. Finder of macOS also writes "ü" as a "u" with a sign of its own.
 */
export function foldCase(path: string, platform: NodeJS.Platform): string {
  if (platform === 'darwin') return path.normalize('NFC').toLowerCase();
  return platform === 'win32' ? path.toLowerCase() : path;
}

/** By the texts alone; the folder itself counts as within. */
export function isWithinPath(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
