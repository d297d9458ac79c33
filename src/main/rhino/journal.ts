import type { RhinoJournalLine } from '../../shared/cad/rhino/link';
import { expandUserPath } from '../agent/paths/expandUserPath';
import { DocumentMap } from '../cad/DocumentMap';
import { JournalFile } from '../cad/JournalFile';
import { rhinoCacheFile } from './cache';
import type { RhinoFacts, RhinoJournals } from './parts';
import { idsOf } from './records';

const LINES = 200;

export function createRhinoJournals({ home, env }: Pick<RhinoFacts, 'home' | 'env'>): RhinoJournals {
  const files = new DocumentMap<JournalFile>();

  const fileOf = (path: string) => {
    const document = expandUserPath(path, home, env);
    const known = files.get(document);
    if (known) return known;
    const file = new JournalFile(rhinoCacheFile(document, home, 'rhino-changes.jsonl'), document);
    files.set(document, file);
    return file;
  };

  return {
    appendRhinoJournal: (path, fields) => fileOf(path).append(fields),
    async readRhinoJournal(path, count = LINES) {
      const lines = await fileOf(path).tail(count);
      // The link alone writes the other fields.
      return lines.map((line) => ({ ...line, ids: idsOf(line.ids) }) as RhinoJournalLine);
    },
  };
}
