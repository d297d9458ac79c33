import type { RevitJournalLine } from '../../shared/cad/revit/link';
import { numbersOf } from '../../shared/read';
import { createJournalFiles } from '../cad/files/JournalFile';
import { revitCacheFile } from './cache';
import type { RevitFacts } from './facts';

export interface RevitJournals {
  /** Resolves when the line has been written or couldn't be written. */
  appendRevitJournal(path: string, fields: RevitJournalFields): Promise<void>;
  /**
   * Returns the last lines of a document's journal, oldest first. `limit` is 200 by default and at least 1.
   */
  readRevitJournal(path: string, limit?: number): Promise<readonly RevitJournalLine[]>;
}

/** Fields of a journal line, written in this order. Undefined fields are left out. */
export type RevitJournalFields = Omit<RevitJournalLine, 't' | 'document_path'>;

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
