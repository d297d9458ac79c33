import { type BridgeRequest, type BridgeRoute, Refusal } from '../../frame/bridge';
import { recordOf } from '../../frame/values';
import type { Document } from '../Document';
import type { Revit } from '../Revit';

export type Route = BridgeRoute<Revit>;

/**
 * Returns the document with the path or serial number in a request, which may be a string, a number or a
 * record. Without one, returns the active document.
 */
export function documentIn(revit: Revit, { query, body }: BridgeRequest): Document {
  const named = query.document ?? body.document;
  const { path, serial } = recordOf(named);
  const wanted = path ?? serial ?? (typeof named === 'object' ? undefined : named);
  if (wanted === undefined && revit.front) return revit.front;
  const same = (document: Document) =>
    String(document.serial) === String(wanted) ||
    document.path.toLowerCase() === String(wanted).toLowerCase();
  const found = revit.documents.find(same);
  if (!found) throw new Refusal(404, 'document_not_found', `Revit doesn't have ${String(wanted)} open`);
  return found;
}

export const read = (answer: Route['answer'], method: Route['method'] = 'GET'): Route => ({ method, answer });
export const write = (answer: Route['answer']): Route => ({ method: 'POST', isWrite: true, answer });
