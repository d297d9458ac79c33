import { extname, isAbsolute, join, relative, sep } from 'node:path';

/** Returns the extension in lower case and without the dot, or an empty string. */
export function extensionOf(path: string): string {
  return extname(path).slice(1).toLowerCase();
}

/**
 * Returns a path in a form that is only suitable for comparisons, because macOS and Windows ignore case. The
 * macOS Finder also stores "ü" as "u" with a separate accent.
 */
export function foldCase(path: string, platform: NodeJS.Platform): string {
  if (platform === 'darwin') return path.normalize('NFC').toLowerCase();
  return platform === 'win32' ? path.toLowerCase() : path;
}

/**
 * Whether a path is inside a folder, or is the folder itself. Compares only the texts and doesn't resolve
 * links.
 */
export function isWithinPath(path: string, folder: string): boolean {
  const relativePath = relative(folder, path);
  return relativePath !== '..' && !relativePath.startsWith(`..${sep}`) && !isAbsolute(relativePath);
}

/**
 * Whether a path stays inside the folder that it is joined to, on every platform. Used for paths from
 * outside.
 */
export function isSafeRelativePath(path: unknown): path is string {
  if (typeof path !== 'string' || path.includes('\\') || /^[a-z]:/i.test(path)) return false;
  return path.split('/').every((part) => part !== '' && part !== '.' && part !== '..');
}

/** Returns the path of a file in a folder from its relative path with slashes. */
export function placeIn(folder: string, path: string): string {
  return join(folder, ...path.split('/'));
}
