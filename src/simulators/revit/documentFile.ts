import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { Refusal } from '../frame/bridge';
import { isReplaceable } from '../frame/standIn';

/** What tells that there is no model behind the file. */
const BEGINNING = Buffer.from('Simulated, without a model', 'latin1');

/** A stand-in for the project's file: nothing but the release that saved it can be read from it. */
const documentFile = (year: number): Buffer =>
  Buffer.concat([BEGINNING, Buffer.alloc(38), Buffer.from(`Format: ${year}`, 'utf16le'), Buffer.alloc(64)]);

export function saveDocumentFile(path: string, year = 2025): void {
  if (!isReplaceable(path, BEGINNING)) {
    throw new Refusal(422, 'failed', `${path} holds something real, so it stays as it is`);
  }
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, documentFile(year));
}
