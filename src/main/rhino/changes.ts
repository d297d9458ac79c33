import { revisionText } from '../../shared/cad/revision';
import { fieldsOf, numberOr, recordsOf, textOr, textsOf } from '../../shared/read';
import type { Changes } from '../cad/ChangedIds';
import { ChangedIds } from '../cad/ChangedIds';
import type { HistorySet } from '../cad/UnreadChanges';
import { rhinoRequest } from './bridge';
import type { RhinoHolder } from './parts';

export interface RhinoChanges extends Changes<string> {
  /** Layers, materials or the like have changed, too. */
  readonly tables: boolean;
}

/** The state of a document. Rhino's own text for it has no form that could be relied on. */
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

/** Of an event or an entry of the history. */
export const rhinoChangesOf = ({ added, modified, deleted, tables }: Fields): RhinoChanges => ({
  changed: [...textsOf(added), ...textsOf(modified)],
  deleted: textsOf(deleted),
  tables: Array.isArray(tables) && tables.length > 0,
});

/** Everything that has changed since a moment of the document. Null when Rhino doesn't know it all any more. */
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
