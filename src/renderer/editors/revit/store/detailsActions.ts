import { isNewerRevision } from '../../../../shared/cad/revision';
import { NO_DETAILS } from '../../../../shared/cad/revit/details';
import type { RevitElementDetails } from '../../../../shared/cad/revit/operations';
import type { RevitDocActions } from '../editorTypes';
import type { SetState } from './createRevitDocStore';

/** Actions for the details of single elements, and for marking them as outdated. */
export function detailsActions(set: SetState) {
  return {
    setDetails: (records, revision = null) =>
      set((state) => {
        const detailsRevision = new Map(state.detailsRevision);
        const detailsStale = new Set(state.detailsStale);
        for (const id of records.keys()) {
          detailsRevision.set(id, revision);
          detailsStale.delete(id);
        }
        return { details: new Map([...state.details, ...records]), detailsRevision, detailsStale };
      }),
    mergeDetails: (records, revision = null) =>
      set((state) => {
        const details = new Map(state.details);
        const detailsRevision = new Map(state.detailsRevision);
        const detailsStale = new Set(state.detailsStale);
        for (const [id, record] of records) {
          details.set(id, merged(details.get(id), record));
          detailsRevision.set(id, revision);
          // The record may be incomplete, so it is read again before it is shown.
          if (record) detailsStale.add(id);
        }
        return { details, detailsRevision, detailsStale, detailsVersion: state.detailsVersion + 1 };
      }),
    staleDetails: (ids, revision) =>
      set((state) => {
        const { details, detailsRevision, detailsStale } = state;
        const outdated = (ids ?? [...details.keys()]).filter((id) => {
          if (!details.get(id) || detailsStale.has(id)) return false;
          const readAt = detailsRevision.get(id) ?? null;
          return readAt === null || revision === null || isNewerRevision(readAt, revision);
        });
        if (outdated.length === 0) return {};
        return {
          detailsStale: new Set([...detailsStale, ...outdated]),
          detailsVersion: state.detailsVersion + 1,
        };
      }),
    dropDetails: (ids) =>
      set((state) => {
        const details = new Map(state.details);
        for (const id of ids) details.delete(id);
        return details.size === state.details.size
          ? {}
          : { details, detailsVersion: state.detailsVersion + 1 };
      }),
    setDetailsLoading: (detailsLoading) => set(() => ({ detailsLoading })),
  } satisfies Partial<RevitDocActions>;
}

function merged(
  known: RevitElementDetails | null | undefined,
  update: Partial<RevitElementDetails> | null,
): RevitElementDetails | null {
  if (!update) return null;
  const before = known ?? NO_DETAILS;
  return { ...before, ...update, parameters: { ...before.parameters, ...update.parameters } };
}
