import { existsSync } from 'node:fs';
import { errorCodeOf } from '../../../node/errorCodeOf';
import { DISK_FULL, INDEX_DAMAGED, type IndexCalls } from './calls';
import { deleteIndexFile, IndexFile } from './IndexFile';

/** Opens indexes in this process. Each file stays open after its first use. */
export function openIndexFiles(): IndexCalls {
  const open = new Map<string, IndexFile>();

  const fileAt = (path: string): IndexFile => {
    const known = open.get(path);
    if (known) return known;
    const file = new IndexFile(path);
    open.set(path, file);
    return file;
  };
  const close = (path: string) => {
    const file = open.get(path);
    open.delete(path);
    file?.close();
  };

  return {
    open: (path) => explained(() => fileAt(path).meta()),
    close,
    drop(path) {
      close(path);
      deleteIndexFile(path);
    },
    meta: (path) => explained(() => fileAt(path).meta()),
    setMeta: (path, values) => explained(() => fileAt(path).setMeta(values)),
    apply: (path, apply) => explained(() => fileAt(path).apply(apply)),
    query(path, read) {
      if (!existsSync(path)) throw new Error('index file not found');
      return explained(() => fileAt(path).query(read));
    },
    closeAll() {
      for (const path of [...open.keys()]) close(path);
    },
  };
}

/**
 * Replaces SQLite errors by messages that say what is wrong, because only the message of an error reaches the
 * core.
 */
export function explained<Result>(work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    const code = errorCodeOf(error) ?? '';
    // `READONLY_DBMOVED` means that the file was moved or deleted while it was open.
    if (/^SQLITE_(CORRUPT|NOTADB|READONLY_DBMOVED)/.test(code)) throw new Error(INDEX_DAMAGED);
    if (/^(SQLITE_FULL|SQLITE_IOERR_SHMSIZE|ENOSPC)$/.test(code)) throw new Error(DISK_FULL);
    throw error;
  }
}
