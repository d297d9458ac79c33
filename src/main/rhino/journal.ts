import type { RhinoJournalLine } from '../../shared/cad/rhino/link';
import { textsOf } from '../../shared/read';
import { createJournalFiles } from '../cad/files/JournalFile';
import { rhinoCacheFile } from './cache';
import type { RhinoFacts } from './facts';

/** Fields of a journal line, written in this order. Undefined fields are left out. */
export type RhinoJournalFields = Omit<RhinoJournalLine, 't' | 'document_path'>;

export interface RhinoJournals {
  /** Resolves when the line has been written or couldn't be written. */
  appendRhinoJournal(path: string, fields: RhinoJournalFields): Promise<void>;
  /**
   * Returns the last lines of a document's journal, oldest first. `count` is 200 by default and at least 1.
   */
  readRhinoJournal(path: string, count?: number): Promise<readonly RhinoJournalLine[]>;
}

export function createRhinoJournals(facts: Pick<RhinoFacts, 'home'>): RhinoJournals {
  const fileOf = createJournalFiles((path) => rhinoCacheFile(path, facts.home, 'rhino-changes.jsonl'));
  return {
    appendRhinoJournal: (path, fields) => fileOf(path).append(fields),
    async readRhinoJournal(path, count) {
      const lines = await fileOf(path).tail(count);
      // The cast is safe, because only the link writes the other fields.
      return lines.map((line) => ({ ...line, ids: textsOf(line.ids) }) as RhinoJournalLine);
    },
  };
}
