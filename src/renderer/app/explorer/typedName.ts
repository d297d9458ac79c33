import { validateFileName } from '../../../shared/fileNames';
import type { ExplorerEntry } from '../../../shared/records/files';
import { fileExtension } from './names';

export interface TypedName {
  /** What the entry would be called. */
  readonly name: string;
  readonly problem: string | null;
}

/** In lower case: a name that differs from another only by case would be the same file on many systems. */
export function namesTaken(entries: readonly ExplorerEntry[] = []): ReadonlySet<string> {
  return new Set(entries.map(({ name }) => name.toLowerCase()));
}

/** Judges a name while it is typed. The extension is added where the person typed none of their own. */
export function typedName(text: string, takenNames: ReadonlySet<string>, extension = ''): TypedName {
  const typed = text.trim();
  const isBare = typed !== '' && !typed.endsWith('.') && fileExtension(typed) === '';
  const name = extension && isBare ? `${typed}.${extension}` : typed;
  const check = validateFileName(name);
  if (!check.ok) return { name, problem: check.message };
  const taken = takenNames.has(name.toLowerCase());
  return { name, problem: taken ? `"${name}" already exists in this folder.` : null };
}
