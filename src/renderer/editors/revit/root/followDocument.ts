import { toast } from 'sonner';
import type { RevitActiveView, RevitLiveState, RevitPatch } from '../../../../shared/cad/revit/link';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { eventsOf } from '../../kit/eventsOf';
import { type FollowedPlan, followPlan } from '../../kit/followPlan';
import type { RevitDocState, RevitDocStore, RevitEditor, RevitEditsController } from '../editorTypes';
import { readRevit, readRevitCatalog } from '../revitReads';
import { activeRevitView, REVIT_3D_VIEW, storyPlanView } from '../store/readers';

const DIALOG_CHECK_MS = 3000;

/** Loads the document of a tab and keeps it up to date with Revit until the tab closes. */
export function followDocument(
  store: RevitDocStore,
  edits: Pick<RevitEditsController, 'syncLevels'>,
  model: RevitEditor['model'],
): Pick<FollowedPlan<never>, 'refresh' | 'retry' | 'end'> {
  const state = () => store.getState();
  const { src } = state();
  const isWeb = isHttpUrl(src);
  const owner = new Owner(`Revit document ${src}`);
  const ours = eventsOf(src);

  const plan = followPlan({
    program: 'Revit',
    state,
    setRefreshing: state().setRefreshing,
    onShown(isFirst) {
      if (!isWeb) void readCatalog();
      if (isFirst) return;
      state().noteReplaced();
      if (!state().modelReady) model()?.reload();
      else if (activeRevitView(state())?.kind === '3d') state().bumpModelRefresh();
      else state().markStale3d();
    },
  });
  owner.own(plan.end);

  async function readCatalog(): Promise<void> {
    const before = state().status?.bridge?.implemented_phase;
    const catalog = await readRevitCatalog(src, ['status', 'levels', 'views', 'categories']);
    if (owner.ended) return;
    state().setCatalog(catalog);
    const phase = catalog.status?.bridge?.implemented_phase;
    if (typeof phase === 'number' && phase < 2 && phase !== before) {
      toast.message(
        'This Revit bridge is at Phase 1: viewing works, edits from this tab will be refused until the Dolva bridge is reloaded in Revit.',
      );
    }
  }

  function takeLive(live: RevitLiveState): void {
    const { live: before, status } = state();
    state().setLive(live);
    if (live.state === 'live' && before && before.state !== 'live') {
      // Nothing has reported the changes made in the meantime.
      state().noteMissedChanges();
      if (status === null) void readCatalog();
    }
    plan.check();
    followActiveView(before?.activeView ?? null, live.activeView);
  }

  /**
   * Opens the view that the user has activated in Revit, unless this would interrupt a tool or a text note.
   */
  function followActiveView(before: RevitActiveView | null, now: RevitActiveView | null): void {
    const { phase, tool, textEdit } = state();
    if (!before || !now || before.id === now.id || phase !== 'ready' || tool !== null || textEdit) return;
    openRevitActiveView(state(), now);
  }

  /** Starts to watch the document. Returns the current state if it is watched already. */
  const watch = () =>
    dolva.models.watchRevit(src).then(
      (live) => {
        if (!owner.ended) takeLive(live);
      },
      // No message is needed: the live badge shows that the document is not being followed.
      () => {},
    );

  function takePatch(patch: RevitPatch): void {
    const before = levelsKey(state().plan?.stories);
    plan.takePatch(patch);
    if (patch.stories && before !== null && levelsKey(patch.stories) !== before) void edits.syncLevels();
  }

  owner.own(dolva.models.onPrepareProgress(ours(({ message }) => state().pushProgress(message))));
  if (isWeb) {
    state().setCatalog({});
  } else {
    owner.own(() => void dolva.models.unwatchRevit(src));
    owner.own(dolva.models.onRevitLive(ours(takeLive)));
    owner.own(dolva.models.onRevitPatch(ours(takePatch)));
    // Checks the connection as soon as the user returns from Revit, without waiting for the next regular
    // check.
    const checkConnection = () => {
      if (state().phase === 'ready' && state().live?.state !== 'live') void watch();
    };
    window.addEventListener('focus', checkConnection);
    owner.own(() => window.removeEventListener('focus', checkConnection));
    owner.own(forgetClosedDialogs(store));
    void watch();
  }
  void plan.load();
  return { refresh: plan.refresh, retry: plan.retry, end: owner.end };
}

/**
 * Returns a key for the ids, names and heights of a plan's levels, independent of their order; null without a
 * plan.
 */
const levelsKey = (stories: NonNullable<RevitDocState['plan']>['stories'] | undefined): string | null =>
  stories
    ? stories
        .map(({ revitId = null, name, level }) => JSON.stringify([revitId, name, level]))
        .sort()
        .join()
    : null;

/** Checks whether a dialog that blocked Revit has been closed, since Revit doesn't report this. */
function forgetClosedDialogs(store: RevitDocStore): Stop {
  const { src, setHostDialog } = store.getState();
  const owner = new Owner(`dialogs over ${src}`);
  let timer: ReturnType<typeof setTimeout> | undefined;
  owner.own(() => clearTimeout(timer));
  const checkDialog = async () => {
    const status = await readRevit(src, 'status').catch(() => null);
    if (owner.ended) return;
    const modal = status?.modal as { readonly open?: boolean } | null | undefined;
    if (status && modal?.open !== true) setHostDialog(null);
    else if (store.getState().hostDialog !== null) wait();
  };
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(() => void checkDialog(), DIALOG_CHECK_MS);
  };
  owner.own(
    store.subscribe(({ hostDialog }, before) => {
      if (hostDialog !== null && before.hostDialog === null) wait();
      else if (hostDialog === null) clearTimeout(timer);
    }),
  );
  return owner.end;
}

const PICTURED_TYPES: ReadonlySet<string> = new Set([
  'ThreeD',
  'Section',
  'Elevation',
  'Detail',
  'DraftingView',
  'Legend',
  'DrawingSheet',
  'AreaPlan',
  'EngineeringPlan',
  'FloorPlan',
  'CeilingPlan',
]);

/** Opens the view that is active in Revit. Schedules and similar views can't be shown. */
function openRevitActiveView(
  { plan, openView }: Pick<ReturnType<RevitDocStore['getState']>, 'plan' | 'openView'>,
  { id, type, name, level_id }: RevitActiveView,
): void {
  const story = plan?.stories.find(({ revitId }) => revitId !== undefined && revitId === level_id);
  if (type === 'FloorPlan' && story?.revitViewId === id) openView(storyPlanView(story.index, plan));
  else if (type === 'ThreeD' && name === '{3D}') openView(REVIT_3D_VIEW);
  else if (PICTURED_TYPES.has(type)) {
    const title = name || `View ${id}`;
    openView({ id: `view:${id}`, kind: 'image', story: null, title, viewId: id, viewType: type });
  }
}
