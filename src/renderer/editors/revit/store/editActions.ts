import { isNewerRevision, lacksChanges } from '../../../../shared/cad/revision';
import { without } from '../../kit/ids';
import type { RevitDocActions, RevitDocState, RevitGhost, RevitOptimisticState } from '../editorTypes';
import type { SetState } from './createRevitDocStore';
import { withStaleAfter } from './detailsActions';

type State = RevitDocState;
type Change = Partial<State>;

const HISTORY_LENGTH = 500;

/** Actions for edits in progress and for the state that Revit reports. */
export function editActions(set: SetState) {
  const changeGhost = (key: string, change: (ghost: RevitGhost, state: State) => RevitGhost | null) =>
    set((state) => {
      const ghost = state.optimistic.added.get(key);
      if (!ghost) return {};
      const next = change(ghost, state);
      const added = new Map(state.optimistic.added);
      if (next) added.set(key, next);
      else added.delete(key);
      return { optimistic: { ...state.optimistic, added } };
    });
  return {
    beginOp: () =>
      set(({ inflight, inflightSince }) => ({
        inflight: inflight + 1,
        inflightSince: inflight === 0 ? Date.now() : inflightSince,
      })),
    endOp: () => set(({ inflight }) => ({ inflight: inflight - 1 })),

    addGhost: (ghost) =>
      set(({ optimistic }) => ({
        optimistic: { ...optimistic, added: new Map(optimistic.added).set(ghost.key, ghost) },
      })),
    settleGhost: (key, created, until) =>
      changeGhost(key, (ghost, { plan }) => {
        const drawn = new Set(plan?.elements.map(({ guid }) => guid));
        return created.every((id) => drawn.has(id)) ? null : { ...ghost, created, until };
      }),
    dropGhost: (key) => changeGhost(key, () => null),

    drawSentEdit: (key, edit) =>
      set(({ optimistic }) => ({
        optimistic: { ...optimistic, sent: new Map(optimistic.sent).set(key, edit) },
      })),
    dropSentEdit: (key) =>
      set(({ optimistic }) => ({
        optimistic: { ...optimistic, sent: new Map([...optimistic.sent].filter(([other]) => other !== key)) },
      })),

    setPendingOps: (pendingOps) => set(() => ({ pendingOps })),

    setRevision: (revision) => set((state) => withRevision(state, revision)),
    setHistory: (history) => set(() => ({ history, historyLoaded: true })),
    appendHistory: (entry) => set(({ history }) => ({ history: [...history, entry].slice(-HISTORY_LENGTH) })),
    noteEvent: (event) =>
      set((state) => {
        const { kind, revision, source, ids } = event;
        const changes =
          source === 'editor' || !revision ? [] : ids.map((id) => [String(id), revision] as const);
        return {
          ...withRevision(state, revision),
          ...(changes.length > 0 && { othersChanges: new Map([...state.othersChanges, ...changes]) }),
          ...withStaleAfter(state, event),
          ...((kind === 'saved' || kind === 'synced') && { lastSaved: { at: Date.now(), kind } }),
        };
      }),
    noteSaved: (kind, at) => set(() => ({ lastSaved: { at, kind } })),
    setLive: (live) =>
      set((state) => {
        const { savedAt, workshared, agentBusy, revision } = live;
        const isLater = savedAt !== null && savedAt > (state.lastSaved?.at ?? 0);
        return {
          live,
          agentBusy,
          hostDialog: null,
          ...withRevision(state, revision),
          ...(isLater && { lastSaved: { at: savedAt, kind: workshared ? 'synced' : 'saved' } }),
        };
      }),
    setHostDialog: (hostDialog) => set(() => ({ hostDialog })),

    setModelReady: (modelReady) => set(() => ({ modelReady })),
    // Changes made since the model was exported are patched in at once.
    setModelLoad: (modelLoad) =>
      set((state) =>
        modelLoad === 'loaded' && state.modelLoad !== 'loaded'
          ? { modelLoad, pending3d: true }
          : { modelLoad },
      ),
    beginModelPatch: () => set(() => ({ pending3d: false })),
    markStale3d: () => set(({ editCount }) => ({ stale3d: true, lastEditAt: 0, editCount: editCount + 1 })),
    bumpModelRefresh: () =>
      set(({ modelRefresh }) => ({ stale3d: false, pending3d: false, modelRefresh: modelRefresh + 1 })),
  } satisfies Partial<RevitDocActions>;
}

const withRevision = ({ revision }: State, next: string | null): Change =>
  next && isNewerRevision(revision, next) ? { revision: next } : {};

/**
 * Returns the sent edits that a plan still lacks after these elements were read at `revision`. Elements are never
 * read while Revit applies an edit, so they lack all edits to which Revit has not responded.
 */
export function editsMissingIn(
  sent: RevitOptimisticState['sent'],
  idsIn: 'ids' | 'viewIds',
  read: readonly string[],
  revision: string | null,
): RevitOptimisticState['sent'] {
  if (sent.size === 0) return sent;
  return new Map(
    [...sent].map(([key, edit]) => {
      const isMissing = edit.until === undefined || lacksChanges(revision, edit.until);
      return [key, isMissing ? edit : { ...edit, [idsIn]: without(edit[idsIn], read) }];
    }),
  );
}
