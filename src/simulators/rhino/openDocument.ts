import { existsSync } from 'node:fs';
import { Refusal } from '../frame/bridge';
import { Document } from './Document';
import { readDocumentFile } from './documentFile';
import type { Rhino } from './Rhino';

/** Opens a document in the state in which it was saved. */
export function openDocument(rhino: Rhino, path: string): Document {
  const open = rhino.documents.find((document) => document.path === path);
  if (open) {
    rhino.show(open);
    return open;
  }
  if (!existsSync(path)) throw new Refusal(404, 'not_found', `There is no file ${path}`);
  const state = readDocumentFile(path);
  if (!state)
    throw new Refusal(422, 'rejected', `${path} is a real model, which the simulated Rhino can’t read`);
  const document = new Document(path, rhino.nextSerial(), state);
  rhino.show(document);
  return document;
}
