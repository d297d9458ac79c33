import { parseRevision } from '../../shared/cad/revision';
import { isRecord } from '../../shared/isRecord';
import { numberOr, textOr } from '../../shared/read';
import { ChangedIds, type Changes } from '../cad/live/ChangedIds';
import type { HistorySet } from '../cad/live/UnreadChanges';
import { BridgeError } from '../cad/requests/bridgeRequest';
import { type RevitHolder, revitRequest } from './bridge';

const CHANGES_MS = 30_000;

interface RevitHistory extends Changes<number> {
  /** Revision after the latest change in this history. */
  readonly revision: string | null;
  readonly sets: readonly HistorySet<number>[];
}

/**
 * Returns everything that has changed since a moment of this session, or null if Revit no longer has the
 * complete history.
 */
export async function readRevitChanges(
  { port, document }: RevitHolder,
  { session, counter }: { readonly session: string; readonly counter: number },
): Promise<RevitHistory | null> {
  const query = { document: document.path, since: String(counter), session };
  const request = revitRequest(port, 'GET', 'index/changes', { query, timeoutMs: CHANGES_MS });
  const reply: Readonly<Record<string, unknown>> = await request.catch((error: unknown) => {
    if (isUnknownRoute(error)) return {};
    throw error;
  });
  if (reply.complete !== true || !Array.isArray(reply.sets)) return null;
  const revision = textOr(reply.revision, null);
  // A different session means that the document was opened again meanwhile.
  if ((parseRevision(revision)?.session ?? session) !== session) return null;
  const ids = new ChangedIds<number>();
  const sets = reply.sets.filter(isRecord).map((set) => {
    const changed = [...numbers(set.added), ...numbers(set.modified)];
    const deleted = numbers(set.deleted);
    ids.add({ changed, deleted });
    return {
      counter: numberOr(set.counter, 0),
      revision: textOr(set.revision, null),
      source: textOr(set.source, null),
      ids: [...changed, ...deleted],
    };
  });
  return { ...ids.take(), revision, sets };
}

/** Whether the bridge lacks the route: older bridges keep no history. */
const isUnknownRoute = (error: unknown): boolean =>
  error instanceof BridgeError &&
  (error.status === 501 || (error.status === 404 && error.code !== 'document_not_found'));

/** Converts ids to numbers, because the index routes send them as strings. */
const numbers = (ids: unknown): readonly number[] =>
  Array.isArray(ids) ? ids.map(Number).filter(Number.isSafeInteger) : [];
