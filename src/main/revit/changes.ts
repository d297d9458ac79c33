import { isRecord } from '../../shared/isRecord';
import { ChangedIds, type Changes } from '../cad/ChangedIds';
import { revitRequest } from './bridge';
import type { RevitHolder } from './parts';

const CHANGES_MS = 30_000;

interface RevitHistory extends Changes<number> {
  /** Of the last change that it has. */
  readonly revision: string | null;
}

/** Everything that has changed since a moment of this session. Null when Revit doesn't know it all any more. */
export async function readRevitChanges(
  { port, document }: RevitHolder,
  { session, counter }: { readonly session: string; readonly counter: number },
): Promise<RevitHistory | null> {
  const query = { document: document.path, since: String(counter), session };
  const reply = await revitRequest(port, 'GET', 'index/changes', { query, timeoutMs: CHANGES_MS });
  if (reply.complete !== true || !Array.isArray(reply.sets)) return null;
  const ids = new ChangedIds<number>();
  for (const set of reply.sets.filter(isRecord)) {
    ids.add({ changed: [...numbers(set.added), ...numbers(set.modified)], deleted: numbers(set.deleted) });
  }
  return { ...ids.take(), revision: typeof reply.revision === 'string' ? reply.revision : null };
}

/** The index names elements by texts. */
const numbers = (ids: unknown): readonly number[] =>
  Array.isArray(ids) ? ids.map(Number).filter(Number.isSafeInteger) : [];
