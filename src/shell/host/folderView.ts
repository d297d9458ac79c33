import type { Dirent } from 'node:fs';
import { lstat, mkdir, readdir } from 'node:fs/promises';
import { dirname, isAbsolute, join, resolve } from 'node:path';
import { compareText } from '../../shared/compareText';
import { validateFileName } from '../../shared/fileNames';
import { inBatches } from '../../shared/inBatches';
import type { FolderItem, FolderView, ListedFiles, Place, SurfaceCall } from '../../shared/pageWire';
import { answersWithin, FOLDER_UNREACHABLE, STATUS_READS, targetStatus } from '../answering';
import { expandHome } from '../expandHome';
import { isMacPackage } from '../macPackages';
import { macFolderAdvice } from '../macProgram';
import type { ShellApp } from '../shell';
import { findPlaces } from './places';

const SOME_FILES = 500;

/** Handles requests of the file dialogs, which the page draws, for information about the disk. */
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
      return findPlaces(process.platform, folders);
    default:
      return call satisfies never;
  }
}

async function viewOf(path: string, files: ListedFiles): Promise<FolderView> {
  if (!isAbsolute(path)) throw new Error('Enter the full path of a folder.');
  const folder = resolve(path);
  if (!(await answersWithin(folder))) throw new Error(FOLDER_UNREACHABLE);
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    const isKeptClosed = error.code === 'EPERM' && process.platform === 'darwin';
    throw new Error(isKeptClosed ? macFolderAdvice() : (WHY_NOT[error.code ?? ''] ?? error.message));
  });
  const { listed, unlisted } = files === 'some' ? withSomeFiles(entries) : { listed: entries, unlisted: 0 };
  const items = await inBatches(listed, STATUS_READS, async (entry): Promise<FolderItem> => {
    const itemPath = join(folder, entry.name);
    if (files !== 'all' && entry.isFile()) {
      return { name: entry.name, path: itemPath, kind: 'file', size: null, mtimeMs: 0 };
    }
    // Links are followed, so that users can enter a linked folder.
    const found = await (entry.isSymbolicLink() ? targetStatus(itemPath) : lstat(itemPath).catch(() => null));
    const isFolder = (found ?? entry).isDirectory() && !isMacPackage(entry.name);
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

/**
 * Returns all folders but only the first files by name, and the number of files left out. `readdir` returns
 * files in no particular order.
 */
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
  const check = validateFileName(name);
  if (!check.ok) throw new Error(check.message);
  const path = join(parent, name);
  await mkdir(path).catch((error: NodeJS.ErrnoException) => {
    throw new Error(error.code === 'EEXIST' ? `"${name}" already exists here.` : error.message);
  });
  return viewOf(path, 'all');
}
