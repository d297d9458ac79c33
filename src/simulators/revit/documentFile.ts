import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { Refusal } from '../frame/bridge';

/** What tells that there is no model behind the file. */
const BEGINNING = Buffer.from('Simulated, without a model', 'latin1');

/** A stand-in for the project's file: nothing but the release that saved it can be read from it. */
const documentFile = (year: number): Buffer =>
  Buffer.concat([BEGINNING, Buffer.alloc(38), Buffer.from(`Format: ${year}`, 'utf16le'), Buffer.alloc(64)]);

/** Whoever tries the app on a real project must not lose it to a stand-in. */
function isReplaceable(path: string): boolean {
  if (!existsSync(path)) return true;
  // Real ones run to gigabytes.
  if (statSync(path).size > 4096) return false;
  const content = readFileSync(path);
  return content.length === 0 || content.subarray(0, BEGINNING.length).equals(BEGINNING);
}

export function saveDocumentFile(path: string, year = 2025): void {
  if (!isReplaceable(path)) {
    throw new Refusal(422, 'failed', `${path} holds something real, so it stays as it is`);
  }
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, documentFile(year));
}
