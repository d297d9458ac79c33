import { mkdir, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { errorCodeOf } from '../../node/errorCodeOf';
import { validateFileName } from '../../shared/fileNames';
import { newFileType } from '../../shared/newFileTypes';
import type { ExplorerCreateRequest } from '../../shared/records/files';
import { blankFileContent } from '../files/blank/blankFileContent';
import { ExplorerRefusal } from '../files/failures';
import { writeNewFile } from '../files/writeNewFile';
import type { ExplorerRoots } from './ExplorerRoots';

export async function createEntry(
  roots: ExplorerRoots,
  owner: number,
  request: ExplorerCreateRequest,
): Promise<{ path: string }> {
  const { kind, template } = request;
  if (kind !== 'file' && kind !== 'folder') {
    throw new ExplorerRefusal('unknown', 'Say whether to create a file or a folder.');
  }
  if (template !== undefined && typeof template !== 'string') throw unknownTemplate();
  const type = kind === 'file' && template !== undefined ? newFileType(template) : undefined;
  if (kind === 'file' && template !== undefined && !type) throw unknownTemplate();

  let name = checkedName(request.name);
  if (type && extname(name) === '') name = checkedName(`${name}.${type.ext}`);

  const parent = await roots.resolveFolder(owner, request.parent);
  if (!(await stat(parent.path)).isDirectory()) throw notAFolder();
  const path = join(parent.path, name);
  try {
    if (kind === 'folder') await mkdir(path);
    else await writeNewFile(path, type ? blankFileContent(name) : new Uint8Array());
  } catch (error) {
    throw errorCodeOf(error) === 'EEXIST' ? existsHere(name) : error;
  }
  return { path };
}

export function checkedName(name: unknown): string {
  const check = validateFileName(name);
  if (!check.ok) throw new ExplorerRefusal('invalid_name', check.message);
  return String(name);
}

export function notAFolder(): ExplorerRefusal {
  return new ExplorerRefusal('not_directory', 'That is not a folder.');
}

export function existsHere(name: string): ExplorerRefusal {
  return new ExplorerRefusal('exists', `"${name}" already exists here.`);
}

function unknownTemplate(): ExplorerRefusal {
  return new ExplorerRefusal('unknown', 'Unknown template.');
}
