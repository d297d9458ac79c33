import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { Refusal } from '../frame/bridge';
import { isReplaceable } from '../frame/standIn';

/** Start of a simulated file, which says that it contains no model. */
const BEGINNING = Buffer.from('Simulated, without a model', 'latin1');

/**
 * A stand-in for a project file. The only information that can be read from it is the release that saved it.
 */
const DOCUMENT_FILE = Buffer.concat([
  BEGINNING,
  Buffer.alloc(38),
  Buffer.from('Format: 2025', 'utf16le'),
  Buffer.alloc(64),
]);

export function saveDocumentFile(path: string): void {
  if (!isReplaceable(path, BEGINNING)) {
    throw new Refusal(422, 'failed', `${path} is a real project, so it isn’t overwritten`);
  }
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, DOCUMENT_FILE);
}
