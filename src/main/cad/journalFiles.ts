import { DocumentMap } from './DocumentMap';
import { JournalFile } from './JournalFile';

/**
 * Returns a function that finds the journal of each document of one program. `placeOf` returns the path of
 * its file.
 */
export function createJournalFiles(placeOf: (document: string) => string): (path: string) => JournalFile {
  const files = new DocumentMap<JournalFile>();
  return (document) => {
    const known = files.get(document);
    if (known) return known;
    const file = new JournalFile(placeOf(document), document);
    files.set(document, file);
    return file;
  };
}
