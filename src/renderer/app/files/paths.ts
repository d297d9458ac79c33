import { fileNameOf } from '../../kit/text/text';

/**
 * The functions in this file work on paths of all platforms: both "/" and "\" are separators. They never
 * change the letter case or access the disk.
 */

function lastSeparator(path: string): number {
  return Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
}

/** Removes separators at the end of a path, but keeps roots such as "/" and "C:\". */
export function withoutTrailingSeparators(path: string): string {
  let end = path.length;
  while (end > 1 && /[/\\]/.test(path.charAt(end - 1)) && path.charAt(end - 2) !== ':') end--;
  return path.slice(0, end);
}

export function samePath(a: string, b: string): boolean {
  return withoutTrailingSeparators(a) === withoutTrailingSeparators(b);
}

export function baseName(path: string): string {
  return fileNameOf(withoutTrailingSeparators(path));
}

/** Returns the parent folder. Roots and names without a folder are returned unchanged. */
export function parentPath(path: string): string {
  const whole = withoutTrailingSeparators(path);
  const at = lastSeparator(whole);
  if (at < 0) return whole;
  return at === 0 || whole.charAt(at - 1) === ':' ? whole.slice(0, at + 1) : whole.slice(0, at);
}

export function isInsidePath(folder: string, path: string): boolean {
  const whole = withoutTrailingSeparators(folder);
  if (path.length <= whole.length || !path.startsWith(whole)) return false;
  return /[/\\]$/.test(whole) || /[/\\]/.test(path.charAt(whole.length));
}

/** Returns the path of an item after a file or folder was moved. Other paths are returned unchanged. */
export function movedPath(path: string, from: string, to: string): string {
  if (samePath(path, from)) return to;
  return isInsidePath(from, path) ? to + path.slice(withoutTrailingSeparators(from).length) : path;
}

/** Joins a folder and a relative path with the separator that the folder uses. */
export function joinPath(folder: string, rest: string): string {
  const separator = folder.includes('\\') && !folder.includes('/') ? '\\' : '/';
  return `${folder.replace(/[/\\]+$/, '')}${separator}${rest.replace(/^[/\\]+/, '')}`;
}

/**
 * Returns the path relative to a folder, with "/" on all platforms. Paths outside the folder are returned
 * unchanged.
 */
export function relativePath(folder: string, path: string): string {
  if (samePath(folder, path)) return '';
  if (!isInsidePath(folder, path)) return path;
  return path
    .slice(withoutTrailingSeparators(folder).length)
    .replace(/^[/\\]+/, '')
    .replaceAll('\\', '/');
}

export function isAbsolutePath(path: string): boolean {
  return /^(?:\/|[a-z]:[/\\]|\\\\)/i.test(path);
}

/** Returns the path of a `file:` URL, or null for any other text. */
export function fileUrlToPath(address: string): string | null {
  if (!/^file:/i.test(address)) return null;
  try {
    const { host, pathname } = new URL(address);
    const path = decodeURIComponent(pathname);
    if (host) return `//${host}${path}`;
    // On Windows, the pathname "/C:/Work" stands for the path "C:/Work".
    return /^\/[a-z]:\//i.test(path) ? path.slice(1) : path;
  } catch {
    return null;
  }
}

/** Returns the path of a `file:` URL, even if the URL is malformed. */
export function pathOfFileAddress(address: string): string {
  return fileUrlToPath(address) ?? address.replace(/^file:\/\//i, '');
}
