import type { RevitJournalLine } from '../../shared/cad/revit/link';
import { expandUserPath } from '../agent/paths/expandUserPath';
import { DocumentMap } from '../cad/DocumentMap';
import { JournalFile } from '../cad/JournalFile';
import { revitCacheFile } from './cache';
import type { RevitFacts, RevitJournals } from './parts';

const LINES = 200;

export function createRevitJournals({ home, env }: Pick<RevitFacts, 'home' | 'env'>): RevitJournals {
  const files = new DocumentMap<JournalFile>();

  const fileOf = (path: string) => {
    const document = expandUserPath(path, home, env);
    const known = files.get(document);
    if (known) return known;
    const file = new JournalFile(revitCacheFile(document, home, 'revit-changes.jsonl'), document);
    files.set(document, file);
    return file;
  };

  return {
    appendRevitJournal: (path, fields) => fileOf(path).append(fields),
    async readRevitJournal(path, limit = LINES) {
      const lines = await fileOf(path).tail(limit);
      return lines.map(
        // The link alone writes the other fields.
        (line) => ({ ...line, ids: numbersOf(line.ids) }) as RevitJournalLine,
      );
    },
  };
}

const numbersOf = (value: unknown): readonly number[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'number') : [];
