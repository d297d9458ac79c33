import type { RhinoJournalLine } from '../../shared/cad/rhino/link';
import { textsOf } from '../../shared/read';
import { createJournalFiles } from '../cad/files/JournalFile';
import { rhinoCacheFile } from './cache';
import type { RhinoFacts, RhinoJournals } from './parts';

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
