import type { FileStat, PickedFile } from '../../shared/records/files';
import type { FileBytes } from '../../shell/fileBytes';

/** The file helpers behind the pages' `fs` namespace. */
export interface FileServices {
  statPath(path: string): Promise<FileStat>;
  /** Never fails: a path that does not exist is told as an empty file. */
  pathEntry(path: string): Promise<PickedFile>;
  readFileBuffer(path: string): Promise<FileBytes>;
  readImageDataUrl(path: string, maxBytes?: number): Promise<string | null>;
  savePastedImage(bytes: Uint8Array, type: string): Promise<PickedFile | null>;
}
