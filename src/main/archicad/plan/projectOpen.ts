import { basename } from 'node:path';
import { sameDocument } from '../../cad/documents';
import { tapirCall } from '../bridge';
import { textOr } from '../values';

/** Throws when its user has opened another project meanwhile, whose elements don't belong to this one. */
export async function checkProjectOpen(port: number, path: string): Promise<void> {
  const { projectPath, projectLocation } = await tapirCall(port, 'GetProjectInfo');
  const open = textOr(projectPath, textOr(projectLocation, null));
  if (open !== null && !sameDocument(open, path)) {
    throw new Error(`${basename(open)} was opened in Archicad instead of ${basename(path)}`);
  }
}
