import { expandUserPath } from '../agent/paths/expandUserPath';
import { DocumentMap } from './DocumentMap';
import { JournalFile } from './JournalFile';

interface Places {
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
}

/** Finds the journal of each document of one program. `placeOf` names its file for an expanded path. */
export function createJournalFiles(
  { home, env }: Places,
  placeOf: (document: string) => string,
): (path: string) => JournalFile {
  const files = new DocumentMap<JournalFile>();
  return (path) => {
    const document = expandUserPath(path, home, env);
    const known = files.get(document);
    if (known) return known;
    const file = new JournalFile(placeOf(document), document);
    files.set(document, file);
    return file;
  };
}
