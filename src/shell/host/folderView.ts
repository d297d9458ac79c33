import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join, parse, resolve } from 'node:path';
import { inBatches } from '../../shared/inBatches';
import type { FolderItem, FolderView, Place, SurfaceCall } from '../../shared/pageWire';
import { expandHome } from '../expandHome';

const STATS_AT_ONCE = 64;

/** What the file dialogs, which the page draws, need to know of the disk. */
export function answerSurfaceCall(
  call: Exclude<SurfaceCall, { readonly call: 'file-paths' }>,
): Promise<FolderView | readonly Place[]> {
  switch (call.call) {
    case 'list-folder':
      return viewOf(expandHome(call.path, homedir()));
    case 'make-folder':
      return makeFolder(call.parent, call.name);
    case 'places':
      return places();
    default:
      return call satisfies never;
  }
}

async function viewOf(path: string): Promise<FolderView> {
  if (!isAbsolute(path)) throw new Error('Type the whole path of a folder.');
  const folder = resolve(path);
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    throw new Error(WHY_NOT[error.code ?? ''] ?? error.message);
  });
  const items = await inBatches(entries, STATS_AT_ONCE, async (entry): Promise<FolderItem> => {
    const itemPath = join(folder, entry.name);
    // Follows links, so that a link to a folder can be entered.
    const found = await stat(itemPath).catch(() => null);
    const isFolder = found ? found.isDirectory() : entry.isDirectory();
    return {
      name: entry.name,
      path: itemPath,
      kind: isFolder ? 'folder' : 'file',
      size: isFolder ? 0 : (found?.size ?? 0),
      mtimeMs: found?.mtimeMs ?? 0,
    };
  });
  const parent = dirname(folder);
  return { path: folder, parent: parent === folder ? null : parent, items };
}

const WHY_NOT: Readonly<Record<string, string>> = {
  ENOENT: 'That folder does not exist.',
  ENOTDIR: 'That is not a folder.',
  EACCES: 'You are not allowed to open that folder.',
  EPERM: 'You are not allowed to open that folder.',
};

async function makeFolder(parent: string, name: string): Promise<FolderView> {
  if (name.trim() === '' || /[/\\]/.test(name) || name === '.' || name === '..') {
    throw new Error('That is not a name for a folder.');
  }
  const path = join(expandHome(parent, homedir()), name);
  await mkdir(path).catch((error: NodeJS.ErrnoException) => {
    throw new Error(error.code === 'EEXIST' ? `"${name}" already exists here.` : error.message);
  });
  return viewOf(path);
}

async function places(): Promise<readonly Place[]> {
  const home = homedir();
  const wanted: readonly Place[] = [
    { name: 'Home', path: home, kind: 'home' },
    { name: 'Desktop', path: join(home, 'Desktop'), kind: 'desktop' },
    { name: 'Documents', path: join(home, 'Documents'), kind: 'documents' },
    { name: 'Downloads', path: join(home, 'Downloads'), kind: 'downloads' },
    { name: 'Computer', path: parse(home).root, kind: 'computer' },
  ];
  const there = await Promise.all(wanted.map(({ path }) => stat(path).then(isFolder, () => false)));
  return wanted.filter((_place, index) => there[index]);
}

const isFolder = (found: { isDirectory(): boolean }): boolean => found.isDirectory();
