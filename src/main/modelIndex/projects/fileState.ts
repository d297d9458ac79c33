import { stat } from 'node:fs/promises';

/** Size and modification time, which change whenever a program saves the file. */
export interface FileState {
  readonly size: number;
  readonly mtimeMs: number;
}

/** Returns null if the file can't be read. */
export async function fileStateOf(path: string): Promise<FileState | null> {
  return stat(path).then(
    ({ size, mtimeMs }) => ({ size, mtimeMs }),
    () => null,
  );
}

/** Returns false if either state is unknown. */
export function isSameFile(
  a: { readonly size: number | null; readonly mtimeMs: number | null } | null,
  b: FileState | null,
): boolean {
  return a !== null && b !== null && a.size === b.size && a.mtimeMs === b.mtimeMs;
}
