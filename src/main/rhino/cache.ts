import { join } from 'node:path';
import { documentFolder } from '../cad/documents';

/** Where all lies that a running Rhino has told of a document. `path` is the expanded one. */
export const rhinoCacheDirFor = (path: string, home: string): string => documentFolder(path, home, 'rhino-');

export const rhinoCacheFile = (path: string, home: string, name: string): string =>
  join(rhinoCacheDirFor(path, home), name);
