import { fileNameOf } from '../../kit/text';

/**
 * Paths as texts, of either system: "/" and "\" both separate. Nothing here changes letter case or asks
 * the disk.
 */

function lastSeparator(path: string): number {
  return Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
}

/** Keeps a root such as "/" or "C:\" whole. */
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

/** A root is its own parent, and so is a bare name. */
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

/** With the separator that the folder uses. */
export function joinPath(folder: string, rest: string): string {
  const separator = folder.includes('\\') && !folder.includes('/') ? '\\' : '/';
  return `${folder.replace(/[/\\]+$/, '')}${separator}${rest.replace(/^[/\\]+/, '')}`;
}

/** With "/" between its pieces, whatever the system; what lies elsewhere keeps its whole path. */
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

/** Null for what is no address of a file. */
export function fileUrlToPath(address: string): string | null {
  if (!/^file:/i.test(address)) return null;
  try {
    const { host, pathname } = new URL(address);
    const path = decodeURIComponent(pathname);
    if (host) return `//${host}${path}`;
    // Windows: "/C:/Work" stands for "C:/Work".
    return /^\/[a-z]:\//i.test(path) ? path.slice(1) : path;
  } catch {
    return null;
  }
}

/** Of a text that may only look like an address. */
export function pathOfFileAddress(address: string): string {
  return fileUrlToPath(address) ?? address.replace(/^file:\/\//i, '');
}
