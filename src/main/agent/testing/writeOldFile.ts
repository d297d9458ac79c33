import { utimesSync, writeFileSync } from 'node:fs';

/**
 * Writes a file that seems to have been saved long ago. The agent's tools wait before they change a file that
 * another program may still be writing.
 */
export function writeOldFile(path: string, content: string | Uint8Array, encoding?: BufferEncoding): void {
  writeFileSync(path, content, encoding);
  utimesSync(path, 1e9, 1e9);
}
