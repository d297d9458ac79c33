import { revisionText } from '../../shared/cad/revision';
import { fieldsOf, numberOr, recordsOf, textOr, textsOf } from '../../shared/read';
import { ChangedIds, type Changes } from '../cad/live/ChangedIds';
import type { HistorySet } from '../cad/live/UnreadChanges';
import { type RhinoHolder, rhinoRequest } from './bridge';

export interface RhinoChanges extends Changes<string> {
  /** Whether layers, materials or similar tables have changed too. */
  readonly tables: boolean;
}

/** Returns the revision of a document. Rhino's own revision text has no reliable format. */
export const rhinoRevision = ({
  session,
  counter,
}: {
  readonly session: string | null;
  readonly counter: number;
}): string => revisionText({ session: session ?? 'unnamed', counter });

interface RhinoHistory extends RhinoChanges {
  readonly session: string | null;
  readonly counter: number;
  readonly sets: readonly HistorySet<string>[];
}

type Fields = Readonly<Record<string, unknown>>;

/** Returns the changes in an event or an entry of the history. */
export const rhinoChangesOf = ({ added, modified, deleted, tables }: Fields): RhinoChanges => ({
  changed: [...textsOf(added), ...textsOf(modified)],
  deleted: textsOf(deleted),
  tables: Array.isArray(tables) && tables.length > 0,
});

/**
 * Returns everything that has changed since a counter value, or null if Rhino no longer has the complete
 * history.
 */
export async function readRhinoChanges(
  { port, document }: RhinoHolder,
  since: number,
): Promise<RhinoHistory | null> {
  const query = { document: String(document.serial), since };
  const reply = fieldsOf(await rhinoRequest(port, 'GET', 'changes', { query }));
  if (reply.complete !== true) return null;
  const ids = new ChangedIds<string>();
  let tables = false;
  const sets = recordsOf(reply.sets).map((set) => {
    const changes = rhinoChangesOf(set);
    ids.add(changes);
    tables ||= changes.tables;
    return {
      counter: numberOr(set.counter, 0),
      revision: textOr(set.revision, null),
      source: textOr(set.source, null),
      ids: [...changes.changed, ...changes.deleted],
    };
  });
  return {
    ...ids.take(),
    tables,
    sets,
    session: textOr(reply.session, null),
    counter: numberOr(reply.counter, since),
  };
}
