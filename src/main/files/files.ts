import { access, constants, readFile, stat } from 'node:fs/promises';
import { basename, isAbsolute } from 'node:path';
import { fileURLToPath } from 'node:url';
import { realPathOf } from '../../node/realPathOf';
import { IMAGE_TYPES } from '../../shared/imageTypes';
import { fieldsOf } from '../../shared/read';
import type { FileStat, OpenDialogOptions, PickedFile } from '../../shared/records/files';
import { answersWithin, FILE_UNREACHABLE } from '../../shell/answering';
import { expandHome } from '../../shell/expandHome';
import { FileBytes } from '../../shell/fileBytes';
import type { DesktopShell } from '../../shell/shell';
import type { HandlersOf } from '../handlers/handler';
import { isOnlyInCloud } from './cloudFiles';
import { explorerError } from './failures';
import { imageWithoutMetadata } from './imageWithoutMetadata';
import { mimeTypeOf } from './mimeTypes';
import { savePastedImage } from './pastedImages';
import { extensionOf } from './paths';
import { reducedImage } from './reducedImage';
import { createWebReads } from './webReads';

const MIB = 1024 * 1024;
const MAX_FILE_BYTES = 512 * MIB;
const MAX_IMAGE_BYTES = 15 * MIB;

/** Reads local files and files from the web for the pages. */
export interface Files {
  readonly handlers: HandlersOf<'files'>;
  stat(path: string): Promise<FileStat>;
  /** Describes a file. Never rejects: a path that doesn't exist is described as an empty file. */
  entry(path: string): Promise<PickedFile>;
  read(path: string): Promise<FileBytes>;
  readImage(path: string, maxBytes?: number): Promise<string | null>;
  savePastedImage(bytes: Uint8Array, type: string): Promise<PickedFile | null>;
}

export interface FilesNeeds {
  readonly home: string;
  readonly shell: Pick<DesktopShell, 'dialogs'>;
}

export function createFiles({ home, shell }: FilesNeeds): Files {
  // Pages may send any value, and these two functions never reject.
  const userPath = (path: unknown) => expandHome(String(path ?? ''), home);
  const entry = (path: string) => describe(userPath(path));
  const web = createWebReads();
  const files: Omit<Files, 'handlers'> = {
    stat: (path) => examine(userPath(path)),
    entry,
    read: (path) => fileBytes(path, home),
    readImage: (path, maxBytes) =>
      imageDataUrl(userPath(path), typeof maxBytes === 'number' ? maxBytes : MAX_IMAGE_BYTES),
    savePastedImage: async (bytes, type) => {
      const path = await savePastedImage(home, bytes, type);
      return path === null ? null : entry(path);
    },
  };
  return {
    ...files,
    handlers: {
      FS_STAT: (_caller, path) => files.stat(path),
      FS_READ_IMAGE_DATA_URL: (_caller, path, maxBytes) => files.readImage(path, maxBytes),
      FS_READ_FILE_BUFFER: (_caller, path) => files.read(path),
      FS_FILE_TICKET: (_caller, path) => files.read(path),
      FS_READ_REDUCED_IMAGE: async (_caller, path) => reducedImage((await files.read(path)).path),
      FS_READ_IMAGE_WITHOUT_METADATA: async (_caller, path) =>
        imageWithoutMetadata((await files.read(path)).path),
      FS_READ_URL_BUFFER: (_caller, url, readId) => web.readUrlToBuffer(url, readId),
      FS_CANCEL_URL_READ: (_caller, readId) => web.cancelUrlRead(readId),
      FS_SAVE_PASTED_IMAGE: (_caller, bytes, type) => files.savePastedImage(bytes, type),

      DIALOG_OPEN: async ({ window }, given) => {
        const options: OpenDialogOptions = fieldsOf(given);
        const paths = await shell.dialogs.open(window, {
          title: options.title,
          defaultPath: options.defaultPath,
          filters: options.filters,
          files: options.mode === 'files' || options.mode === 'any',
          folders: options.mode === 'folders' || options.mode === 'any',
          several: options.multi !== false,
          createFolder: Boolean(options.createDirectory),
        });
        return Promise.all(paths.map(entry));
      },
    },
  };
}

async function examine(path: string): Promise<FileStat> {
  const name = basename(path);
  const absent = { exists: false, kind: null, size: 0, ext: '', name, mime: null } as const;
  if (!(await answersWithin(path))) return { ...absent, isOutOfReach: true };
  try {
    const found = await stat(path);
    const about = { exists: true, name, mtimeMs: found.mtimeMs } as const;
    if (found.isDirectory()) return { ...about, kind: 'folder', size: 0, ext: '', mime: null };
    const ext = extensionOf(name);
    const { size } = found;
    const isCloudFile = found.blocks === 0 && isOnlyInCloud(found, await realPathOf(path));
    return { ...about, kind: 'file', size, ext, mime: mimeTypeOf(ext), isOnlyInCloud: isCloudFile };
  } catch {
    return absent;
  }
}

async function describe(path: string): Promise<PickedFile> {
  const { name, kind, size, ext, mime } = await examine(path);
  return { path, name, kind: kind ?? 'file', size, ext, mime };
}

async function fileBytes(given: unknown, home: string): Promise<FileBytes> {
  if (typeof given !== 'string' || given.trim() === '') throw new Error('A file path is required');
  // The name of a file may end with a space.
  const path = expandHome(localPathOf(isAbsolute(given) ? given : given.trim()), home);
  if (path.includes('\0')) throw new Error('Invalid path');
  if (!isAbsolute(path)) throw new Error('Only absolute paths can be read');
  if (!(await answersWithin(path))) {
    throw new Error(FILE_UNREACHABLE);
  }
  const found = await access(path, constants.R_OK)
    .then(() => stat(path))
    .catch((error) => {
      throw new Error(explorerError(error).message, { cause: error });
    });
  if (!found.isFile()) throw new Error('Not a file');
  if (found.size > MAX_FILE_BYTES) throw new Error(`File too large (${Math.round(found.size / MIB)} MB)`);
  return new FileBytes(path);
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
  if (!mime || !(await answersWithin(path))) return null;
  try {
    const found = await stat(path);
    if (!found.isFile() || found.size > maxBytes) return null;
    const content = await readFile(path, 'base64');
    return `data:${mime};base64,${content}`;
  } catch {
    return null;
  }
}
