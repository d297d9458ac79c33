import { joinPath, pathOfFileAddress } from '../app/explorer/paths';

/**
 * Paths as a person types or pastes them: in quotes, as a `file:` address, or relative to the folder that is
 * open. A leading "~" stays; the shell knows whose home it is.
 */

function isWindowsPath(path: string): boolean {
  return /^[A-Za-z]:|^\\\\/.test(path);
}

export function separatorOf(path: string): '/' | '\\' {
  return isWindowsPath(path) ? '\\' : '/';
}

function cleaned(text: string): string {
  const bare = text.trim().replace(/^(["'])(.*)\1$/s, '$2');
  return /^file:\/\//i.test(bare) ? pathOfFileAddress(bare) : bare;
}

export function absoluteTypedPath(text: string, folder: string): string {
  const path = cleaned(text);
  if (path === '') return folder;
  return /^(\/|~(?=$|[/\\]))/.test(path) || isWindowsPath(path) ? path : joinPath(folder, path);
}

export interface TypedPieces {
  /** Stays in front of every completion. */
  readonly before: string;
  /** The folder whose names complete the text. */
  readonly folder: string;
  readonly start: string;
}

export function piecesOfTypedPath(text: string, folder: string): TypedPieces {
  const path = cleaned(text);
  // On other systems than Windows a name may have a backslash in it.
  const separators = isWindowsPath(folder) ? /.*[/\\]/s : /.*\//s;
  const before = separators.exec(path)?.[0] ?? '';
  return { before, folder: absoluteTypedPath(before, folder), start: path.slice(before.length) };
}
