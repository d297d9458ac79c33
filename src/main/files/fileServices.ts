import { readFile, stat } from 'node:fs/promises';
import { basename, isAbsolute } from 'node:path';
import { fileURLToPath } from 'node:url';
import { IMAGE_TYPES } from '../../shared/imageTypes';
import type { FileStat, PickedFile } from '../../shared/records/files';
import { expandHome } from '../../shell/expandHome';
import { FileBytes } from '../../shell/fileBytes';
import type { FileServices } from '../services/files';
import { mimeTypeOf } from './mimeTypes';
import { savePastedImage } from './pastedImages';
import { extensionOf } from './paths';

const MIB = 1024 * 1024;
const LARGEST_FILE = 512 * MIB;
const LARGEST_IMAGE = 15 * MIB;

export function createFileServices({ home }: { readonly home: string }): FileServices {
  // Pages may pass anything, and these two never fail.
  const userPath = (path: unknown) => expandHome(String(path ?? ''), home);
  const pathEntry = (path: string) => describe(userPath(path));
  return {
    statPath: (path) => examine(userPath(path)),
    pathEntry,
    readFileBuffer: (path) => fileBytes(path, home),
    readImageDataUrl: (path, maxBytes) =>
      imageDataUrl(userPath(path), typeof maxBytes === 'number' ? maxBytes : LARGEST_IMAGE),
    savePastedImage: async (bytes, type) => {
      const path = await savePastedImage(home, bytes, type);
      return path === null ? null : pathEntry(path);
    },
  };
}

async function examine(path: string): Promise<FileStat> {
  const name = basename(path);
  try {
    const found = await stat(path);
    const about = { exists: true, name, mtimeMs: found.mtimeMs } as const;
    if (found.isDirectory()) return { ...about, kind: 'folder', size: 0, ext: '', mime: null };
    const ext = extensionOf(name);
    return { ...about, kind: 'file', size: found.size, ext, mime: mimeTypeOf(ext) };
  } catch {
    return { exists: false, kind: null, size: 0, ext: '', name, mime: null };
  }
}

async function describe(path: string): Promise<PickedFile> {
  const { name, kind, size, ext, mime } = await examine(path);
  return { path, name, kind: kind ?? 'file', size, ext, mime };
}

async function fileBytes(given: unknown, home: string): Promise<FileBytes> {
  if (typeof given !== 'string' || given.trim() === '') throw new Error('A file path is required');
  const path = expandHome(localPathOf(given.trim()), home);
  if (path.includes('\0')) throw new Error('Invalid path');
  if (!isAbsolute(path)) throw new Error('Only absolute paths can be read');
  const found = await stat(path);
  if (!found.isFile()) throw new Error('Not a file');
  if (found.size > LARGEST_FILE) throw new Error(`File too large (${Math.round(found.size / MIB)} MB)`);
  return new FileBytes(path, found.size);
}

function localPathOf(pathOrAddress: string): string {
  if (!/^file:\/\//i.test(pathOrAddress)) return pathOrAddress;
  try {
    return fileURLToPath(pathOrAddress);
  } catch {
    throw new Error('Invalid file URL');
  }
}

async function imageDataUrl(path: string, maxBytes: number): Promise<string | null> {
  const mime = IMAGE_TYPES.get(extensionOf(path));
  if (!mime) return null;
  try {
    const found = await stat(path);
    if (!found.isFile() || found.size > maxBytes) return null;
    const content = await readFile(path, 'base64');
    return `data:${mime};base64,${content}`;
  } catch {
    return null;
  }
}
