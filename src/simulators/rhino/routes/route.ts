import { type BridgeRequest, type BridgeRoute, Refusal } from '../../frame/bridge';
import { textOf } from '../../frame/values';
import type { Document } from '../Document';
import type { Rhino } from '../Rhino';

export type Route = BridgeRoute<Rhino>;

/** Returns the document with the path or serial number in a request. */
export function documentIn(rhino: Rhino, { query, body }: BridgeRequest): Document {
  const wanted = query.document ?? body.document;
  const found = rhino.documents.find(
    ({ serial, path }) =>
      String(serial) === String(wanted) || path.toLowerCase() === textOf(wanted).toLowerCase(),
  );
  if (!found) throw new Refusal(404, 'not_found', `Rhino doesn't have ${String(wanted)} open.`);
  return found;
}

export const read = (answer: Route['answer']): Route => ({ method: 'POST', answer });
export const write = (answer: Route['answer']): Route => ({ method: 'POST', isWrite: true, answer });
