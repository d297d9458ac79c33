import type { Dirent } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, parse, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { compareText } from '../../shared/compareText';
import { inBatches } from '../../shared/inBatches';
import type { FolderItem, FolderView, ListedFiles, Place, SurfaceCall } from '../../shared/pageWire';
import { expandHome } from '../expandHome';
import { macFolderAdvice } from '../macProgram';
import type { ShellApp } from '../shell';

const STATS_AT_ONCE = 64;
const DRIVE_MS = 1000;
const SOME_FILES = 500;

/** What the file dialogs, which the page draws, need to know of the disk. */
export function answerSurfaceCall(
  call: Exclude<SurfaceCall, { readonly call: 'file-paths' }>,
  folders: ShellApp['folders'],
): Promise<FolderView | readonly Place[]> {
  switch (call.call) {
    case 'list-folder':
      return viewOf(expandHome(call.path, folders.home), call.files);
    case 'make-folder':
      return makeFolder(expandHome(call.parent, folders.home), call.name);
    case 'places':
      return places(folders);
    default:
      return call satisfies never;
  }
}

async function viewOf(path: string, files: ListedFiles): Promise<FolderView> {
  if (!isAbsolute(path)) throw new Error('Type the whole path of a folder.');
  const folder = resolve(path);
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    const isKeptClosed = error.code === 'EPERM' && process.platform === 'darwin';
    throw new Error(isKeptClosed ? macFolderAdvice() : (WHY_NOT[error.code ?? ''] ?? error.message));
  });
  const { listed, unlisted } = files === 'some' ? withSomeFiles(entries) : { listed: entries, unlisted: 0 };
  const items = await inBatches(listed, STATS_AT_ONCE, async (entry): Promise<FolderItem> => {
    const itemPath = join(folder, entry.name);
    if (files !== 'all' && entry.isFile()) {
      return { name: entry.name, path: itemPath, kind: 'file', size: null, mtimeMs: 0 };
    }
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
  return {
    path: folder,
    parent: parent === folder ? null : parent,
    items,
    unlisted,
  };
}

/** In the order of their names, since the disk has none. */
function withSomeFiles(entries: readonly Dirent[]) {
  const files = entries.filter((entry) => entry.isFile() && !entry.name.startsWith('.'));
  if (files.length <= SOME_FILES) return { listed: entries, unlisted: 0 };
  const first = files.sort((a, b) => compareText(a.name, b.name)).slice(0, SOME_FILES);
  const listed = [...entries.filter((entry) => !entry.isFile()), ...first];
  return { listed, unlisted: files.length - SOME_FILES };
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
  const path = join(parent, name);
  await mkdir(path).catch((error: NodeJS.ErrnoException) => {
    throw new Error(error.code === 'EEXIST' ? `"${name}" already exists here.` : error.message);
  });
  return viewOf(path, 'all');
}

async function places(folders: ShellApp['folders']): Promise<readonly Place[]> {
  const { home, desktop, documents, downloads } = folders;
  const own = (path: string, kind: Place['kind']): Place => ({ name: basename(path), path, kind });
  const wanted: readonly Place[] = [
    { name: 'Home', path: home, kind: 'home' },
    own(desktop, 'desktop'),
    own(documents, 'documents'),
    own(downloads, 'downloads'),
    ...drives(home),
  ];
  const there = await Promise.all(wanted.map(({ path }) => isFolderSoon(path)));
  return wanted.filter(
    ({ path }, index) => there[index] && wanted.findIndex((one) => one.path === path) === index,
  );
}

/** Every letter that a drive can have; elsewhere all disks lie below one root. */
function drives(home: string): readonly Place[] {
  const { root } = parse(home);
  if (!/^[a-z]:/i.test(root)) return [{ name: 'Computer', path: root, kind: 'computer' }];
  return [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => {
    return { name: `${letter}:`, path: `${letter}:\\`, kind: 'computer' };
  });
}

/** A network drive that isn't connected answers after minutes. */
function isFolderSoon(path: string): Promise<boolean> {
  const found = stat(path).then(
    (it) => it.isDirectory(),
    () => false,
  );
  return Promise.race([found, wait(DRIVE_MS, false, { ref: false })]);
}
