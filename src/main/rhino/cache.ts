import { join } from 'node:path';
import { documentFolder } from '../cad/documents';

/**
 * Returns the folder with everything read from a document that was open in Rhino. `path` is the expanded
 * path.
 */
export const rhinoCacheDirFor = (path: string, home: string): string => documentFolder(path, home, 'rhino-');

export const rhinoCacheFile = (path: string, home: string, name: string): string =>
  join(rhinoCacheDirFor(path, home), name);
