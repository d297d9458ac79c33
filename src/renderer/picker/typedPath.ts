import { joinPath, pathOfFileAddress } from '../app/files/paths';

function isWindowsPath(path: string): boolean {
  return /^[A-Za-z]:|^\\\\/.test(path);
}

export function separatorOf(path: string): '/' | '\\' {
  return isWindowsPath(path) ? '\\' : '/';
}

/** Removes the quotes around a pasted path, and turns a `file:` address into a path. */
function cleaned(text: string): string {
  const bare = text.trim().replace(/^(["'])(.*)\1$/s, '$2');
  return /^file:\/\//i.test(bare) ? pathOfFileAddress(bare) : bare;
}

/**
 * Returns the absolute path for a typed one, which may be relative to `folder`. A leading "~" stays, because
 * only the shell knows the home folder.
 */
export function absoluteTypedPath(text: string, folder: string): string {
  const path = cleaned(text);
  if (path === '') return folder;
  return /^(\/|~(?=$|[/\\]))/.test(path) || isWindowsPath(path) ? path : joinPath(folder, path);
}

export interface TypedPieces {
  /** Beginning of the text that every completion keeps. */
  readonly before: string;
  /** Folder whose items complete the text. */
  readonly folder: string;
  readonly start: string;
}

export function piecesOfTypedPath(text: string, folder: string): TypedPieces {
  const path = cleaned(text);
  // On macOS and Linux a file name may contain a backslash.
  const separators = isWindowsPath(folder) ? /.*[/\\]/s : /.*\//s;
  const before = separators.exec(path)?.[0] ?? '';
  return { before, folder: absoluteTypedPath(before, folder), start: path.slice(before.length) };
}
