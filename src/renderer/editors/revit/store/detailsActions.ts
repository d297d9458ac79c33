import { isNewerRevision, lacksChanges } from '../../../../shared/cad/revision';
import { NO_DETAILS } from '../../../../shared/cad/revit/details';
import type { RevitEvent } from '../../../../shared/cad/revit/link';
import type { RevitElementDetails } from '../../../../shared/cad/revit/operations';
import type { RevitDocActions, RevitDocState } from '../editorTypes';
import type { SetState } from './createRevitDocStore';
import { revitElementsById } from './readers';

/** Actions for the details of single elements, and for marking them as outdated. */
export function detailsActions(set: SetState) {
  return {
    setDetails: (records, revision = null) =>
      set((state) => {
        const details = new Map(state.details);
        for (const [id, record] of records) {
          const changedAt = details.get(id)?.changedAt;
          const isOutdated = lacksChanges(revision, changedAt);
          details.set(id, { record, readAt: revision, changedAt: isOutdated ? changedAt : undefined });
        }
        return { details };
      }),
    mergeDetails: (records, revision = null) =>
      set((state) => {
        const details = new Map(state.details);
        for (const [id, update] of records) {
          const known = details.get(id);
          const record = merged(known?.record, update);
          // The record may be incomplete, so it is read again before it is shown.
          details.set(id, { record, readAt: revision, changedAt: update ? revision : known?.changedAt });
        }
        return { details, detailsVersion: state.detailsVersion + 1 };
      }),
    staleDetails: (ids, revision) => set((state) => withStaleDetails(state, ids, revision)),
    noteMissedChanges: () => set((state) => withAllStale(state, null)),
    setDetailsLoading: (detailsLoading) => set(() => ({ detailsLoading })),
  } satisfies Partial<RevitDocActions>;
}

/** Marks everything as outdated that a change in Revit may have affected. */
export function withStaleAfter(state: RevitDocState, event: RevitEvent): Partial<RevitDocState> {
  const { kind, ids, truncated, revision } = event;
  if (kind === 'saved' || kind === 'synced') return {};
  const isAll = truncated || mayAffectOthers(state, event);
  return isAll ? withAllStale(state, revision) : withStaleDetails(state, ids.map(String), revision);
}

/**
 * Whether a change may also show in lists and in the details of other elements. Anything that no plan draws may
 * be a level, a type or a phase.
 */
function mayAffectOthers({ plan }: RevitDocState, { ids, added = [], kind, source }: RevitEvent): boolean {
  // The editor creates elements, but no types or phases. Another change may count as the editor's, too.
  const known = kind === 'change' && source === 'editor' ? added : [];
  const drawn = revitElementsById(plan);
  return ids.length === 0 || ids.some((id) => !drawn.has(String(id)) && !known.includes(id));
}

export const withAllStale = (state: RevitDocState, revision: string | null): Partial<RevitDocState> => ({
  ...withStaleDetails(state, state.details.keys(), revision),
  listsVersion: state.listsVersion + 1,
});

/**
 * Marks details as outdated, so that they are read again. Their parameters stay visible until then, because a
 * field must not disappear while the user types in it. Their position is removed: the plan may already show the
 * new one, and Revit would refuse to move the element from the old one.
 */
export function withStaleDetails(
  state: RevitDocState,
  ids: Iterable<string>,
  revision: string | null,
): Partial<RevitDocState> {
  const outdated = [...ids].flatMap((id) => {
    const known = state.details.get(id);
    if (!known) return [];
    const { record, readAt } = known;
    if (readAt !== null && revision !== null && !isNewerRevision(readAt, revision)) return [];
    const withoutPlace = record && { ...record, location: null, bbox: null };
    return [[id, { record: withoutPlace, readAt, changedAt: revision }] as const];
  });
  if (outdated.length === 0) return {};
  return {
    details: new Map([...state.details, ...outdated]),
    detailsVersion: state.detailsVersion + 1,
  };
}

function merged(
  known: RevitElementDetails | null | undefined,
  update: Partial<RevitElementDetails> | null,
): RevitElementDetails | null {
  if (!update) return null;
  const before = known ?? NO_DETAILS;
  return { ...before, ...update, parameters: { ...before.parameters, ...update.parameters } };
}
