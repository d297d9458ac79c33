import type { RevitJournalLine } from '../../shared/cad/revit/link';
import { numbersOf } from '../../shared/read';
import { createJournalFiles } from '../cad/files/JournalFile';
import { revitCacheFile } from './cache';
import type { RevitFacts, RevitJournals } from './parts';

export function createRevitJournals(facts: Pick<RevitFacts, 'home'>): RevitJournals {
  const fileOf = createJournalFiles((path) => revitCacheFile(path, facts.home, 'revit-changes.jsonl'));
  return {
    appendRevitJournal: (path, fields) => fileOf(path).append(fields),
    async readRevitJournal(path, limit) {
      const lines = await fileOf(path).tail(limit);
      // The cast is safe, because only the link writes the other fields.
      return lines.map((line) => ({ ...line, ids: numbersOf(line.ids) }) as RevitJournalLine);
    },
  };
}
