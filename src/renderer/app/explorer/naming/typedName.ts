import { validateFileName } from '../../../../shared/fileNames';
import type { ExplorerEntry } from '../../../../shared/records/files';
import { fileExtension } from './names';

export interface TypedName {
  /** Resulting name, including an added extension. */
  readonly name: string;
  readonly problem: string | null;
}

/** Returns the names in lower case, because many file systems ignore the letter case. */
export function namesTaken(entries: readonly ExplorerEntry[] = []): ReadonlySet<string> {
  return new Set(entries.map(({ name }) => name.toLowerCase()));
}

/** Validates a name while it is typed. Adds the extension if the user typed none. */
export function typedName(text: string, takenNames: ReadonlySet<string>, extension = ''): TypedName {
  const typed = text.trim();
  const isBare = typed !== '' && !typed.endsWith('.') && fileExtension(typed) === '';
  const name = extension && isBare ? `${typed}.${extension}` : typed;
  const check = validateFileName(name);
  if (!check.ok) return { name, problem: check.message };
  const taken = takenNames.has(name.toLowerCase());
  return { name, problem: taken ? `"${name}" already exists in this folder.` : null };
}
