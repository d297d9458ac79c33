import { VIEW_DATABASE_TYPES } from '../../../../shared/cad/archicad/answers/viewDatabases';
import type { ArchicadPlanPatch } from '../../../../shared/cad/archicad/link';
import { renumberStories, withStories } from '../../../../shared/cad/archicad/storyNumbers';
import type { PlanDocument } from '../../../../shared/cad/plan';
import { isNewerRevision, patchedRevision } from '../../../../shared/cad/revision';
import { mergePlanPatch } from '../../../plans/mergePlanPatch';
import { without } from '../../kit/ids';
import type {
  ArchicadEditorActions,
  ArchicadEditorState,
  DatabaseViewState,
  EditorView,
} from '../editorTypes';
import { editsMissingIn } from './editActions';
import { isWorksheetView, planViewOf, storyForPlanTab, titleOfDatabase, VIEW_3D } from './readers';
import { holeFor, withoutHidden } from './selectionActions';

type State = ArchicadEditorState;
type Change = Partial<State>;
export type SetState = (change: (state: State) => Change) => void;

/** Actions for the project: its plan, its state in Archicad, and the open views. */
export function planActions(set: SetState) {
  return {
    startLoading: () =>
      set(() => ({
        phase: 'loading',
        selected: [],
        pickedHole: null,
        hovered: null,
        error: null,
      })),
    setPlan: (plan, prepared) => set((state) => withPlan(state, plan, prepared)),
    setBlocked: (prepared) => set(() => ({ phase: 'blocked', prepared })),
    setError: (error, prepared = null) => set(() => ({ phase: 'error', error, prepared })),

    setUnread: (unread) => set(() => ({ unread })),
    setRefreshing: (refreshing) => set(() => ({ refreshing })),

    applyPatch: (patch) => set((state) => withPatch(state, patch)),
    setLive: (live) =>
      set((state) => ({
        live,
        // The reason came from the program that was connected, so it no longer applies.
        unread: state.live?.state === 'live' && live.state !== 'live' ? null : state.unread,
      })),
    noteEvent: (lastEvent) =>
      set(({ live }) => {
        const { revision } = lastEvent;
        return {
          lastEvent,
          ...(live && isNewerRevision(live.revision, revision) && { live: { ...live, revision } }),
        };
      }),
    setTeamwork: (teamwork) => set(() => ({ teamwork })),

    openView: (view, activate = true) =>
      set(({ openViews }) => ({
        openViews: openViews.some(({ id }) => id === view.id) ? openViews : [...openViews, view],
        ...(activate && { activeViewId: view.id, pickedHole: null }),
      })),
    closeView: (id) => set((state) => withoutView(state, id)),
    activateView: (activeViewId) => set(() => ({ activeViewId, pickedHole: null })),
    retitleViews: (openViews) => set(() => ({ openViews })),
    setDatabase: (databaseId, next) => set((state) => withDatabase(state, databaseId, next)),
    setDatabaseList: (databases) =>
      set(({ plan, openViews, activeViewId }) => {
        if (!plan) return {};
        const named = new Map(databases.map((each) => [each.databaseId, each]));
        const views = openViews.flatMap((view): EditorView[] => {
          // Archicad doesn't list views of other kinds, such as master layouts.
          if (view.kind !== 'database' || !VIEW_DATABASE_TYPES.includes(view.dbKind)) return [view];
          const database = named.get(view.databaseId);
          if (!database) return [];
          // Other tabs have the titles of their Navigator items.
          return [isWorksheetView(view) ? { ...view, title: titleOfDatabase(database, view.title) } : view];
        });
        return { plan: { ...plan, databases }, ...shownViews(views, activeViewId, plan) };
      }),
    staleDatabases: () =>
      set(({ databases }) => ({
        databases: new Map([...databases].map(([id, database]) => [id, { ...database, stale: true }])),
      })),
    staleDatabase: (databaseId) =>
      set(({ databases }) => {
        const database = databases.get(databaseId);
        return database
          ? { databases: new Map(databases).set(databaseId, { ...database, stale: true }) }
          : {};
      }),

    setNavTree: (map, tree) => set(({ navTrees }) => ({ navTrees: new Map(navTrees).set(map, tree) })),
    bumpNavRevision: () => set(({ navRevision }) => ({ navRevision: navRevision + 1 })),
    showNavigatorMap: (navigatorMap) => set(() => ({ navigatorMap })),
    openNavigator: (navigatorMap) => set(() => ({ navigatorMap, navigatorOpen: true })),
    closeNavigator: () => set(() => ({ navigatorOpen: false })),
    setWindowScale: (windowScale) => set(() => ({ windowScale })),
    showStoryIn3d: (story3d) => set(() => ({ story3d })),
    bumpReservations: () => set(({ reservationTick }) => ({ reservationTick: reservationTick + 1 })),

    setModelReady: (modelReady) => set(() => ({ modelReady })),
    setModelLoad: (modelLoad) => set(() => ({ modelLoad })),
    setModelRevision: (modelRevision) => set(() => ({ modelRevision })),
  } satisfies Partial<ArchicadEditorActions>;
}

/** Ensures that a view is open. If none is left, the plan of the active story opens. */
function shownViews(views: readonly EditorView[], activeViewId: string | null, plan: PlanDocument): Change {
  const story = storyForPlanTab(plan);
  const openViews = views.length === 0 && story ? [planViewOf(story)] : views;
  const isOpen = openViews.some(({ id }) => id === activeViewId);
  return { openViews, activeViewId: isOpen ? activeViewId : (openViews[0]?.id ?? null) };
}

type OfStories = Pick<State, 'openViews' | 'activeViewId' | 'guides' | 'story3d' | 'clipboard'>;

/**
 * Returns everything that refers to stories by their numbers, with the numbers in the new plan. What belongs
 * to a deleted story is left out.
 */
function followStories(state: State, { stories }: PlanDocument): OfStories {
  const { openViews, activeViewId, guides, story3d, clipboard } = state;
  const numberOf = renumberStories(state.plan?.stories ?? [], stories);
  if (!numberOf) return { openViews, activeViewId, guides, story3d, clipboard };
  const followed = openViews.map((view) => {
    if (view.kind !== 'plan') return view;
    const story = stories.find(({ index }) => index === numberOf(view.story));
    return story && (story.index === view.story ? view : planViewOf(story));
  });
  const active = openViews.findIndex(({ id }) => id === activeViewId);
  return {
    openViews: followed.filter((view) => view !== undefined),
    activeViewId: followed[active]?.id ?? null,
    guides: new Map(
      [...guides].flatMap(([old, lines]) => {
        const story = numberOf(old);
        return story === undefined ? [] : [[story, lines] as const];
      }),
    ),
    story3d: story3d === null ? null : (numberOf(story3d) ?? null),
    clipboard: clipboard && { ...clipboard, story: numberOf(clipboard.story) ?? clipboard.story },
  };
}

function withPlan(before: State, plan: PlanDocument, prepared: State['prepared']): Change {
  const followed = followStories(before, plan);
  const state = { ...before, ...followed };
  const story = storyForPlanTab(plan);
  const needsPlan = story && !state.openViews.some(({ kind }) => kind === 'plan');
  const views = needsPlan ? [planViewOf(story), ...state.openViews] : state.openViews;
  const with3d = views.some(({ id }) => id === VIEW_3D.id) ? views : [...views, VIEW_3D];
  const elements = new Set(plan.elements.map(({ guid }) => guid));
  const selected = state.selected.filter((id) => elements.has(id));
  const hiddenLayers = renumberedLayers(state, plan);
  return {
    ...followed,
    phase: 'ready',
    plan,
    prepared,
    error: null,
    windowScale: null,
    hiddenLayers,
    pendingPolygons: 0,
    ...shownViews(with3d, state.activeViewId, plan),
    selected,
    pickedHole: holeFor(state.pickedHole, selected),
    ...withoutHidden(state, { ...state, plan, hiddenLayers, selected }),
    sent: editsMissingIn(state.sent, plan.revision, elements),
  };
}

/** Returns the current numbers of the hidden layers, without deleted ones. */
function renumberedLayers({ hiddenLayers, plan }: State, { layers }: PlanDocument): State['hiddenLayers'] {
  // The list is empty if Archicad could not return it.
  if (!plan || layers === plan.layers || hiddenLayers.length === 0 || layers.length === 0)
    return hiddenLayers;
  return hiddenLayers.flatMap((number) => {
    const guid = plan.layers.find(({ index }) => index === number)?.guid;
    return layers.find((layer) => layer.guid === guid)?.index ?? [];
  });
}

function withPatch(before: State, patch: ArchicadPlanPatch): Change {
  if (!before.plan) return {};
  const { elements, removed, reach, stories, attributes, pendingPolygons } = patch;
  const plan: PlanDocument = {
    ...mergePlanPatch(stories?.length ? withStories(before.plan, stories) : before.plan, elements, removed),
    ...attributes,
    revision: patchedRevision(before.plan.revision, reach),
    createdAt: new Date().toISOString(),
  };
  const followed = followStories(before, plan);
  const state = { ...before, ...followed };
  const views = state.openViews;
  const lostPlan = views.length < before.openViews.length && !views.some(({ kind }) => kind === 'plan');
  const story = lostPlan ? storyForPlanTab(plan) : undefined;

  const touched = new Set([...removed, ...elements.map(({ guid }) => guid)]);
  const selected = without(state.selected, removed);
  const hiddenLayers = renumberedLayers(state, plan);
  return {
    ...followed,
    plan,
    hiddenLayers,
    ...shownViews(story ? [planViewOf(story), ...views] : views, state.activeViewId, plan),
    selected,
    pickedHole: holeFor(state.pickedHole, selected),
    ...withoutHidden(state, { ...state, plan, hiddenLayers, selected }),
    sent: editsMissingIn(state.sent, reach.to, touched),
    pendingPolygons,
  };
}

/** Stores the drawing of a view. A newly read drawing replaces the previews of its edits. */
function withDatabase(state: State, databaseId: string, next: DatabaseViewState): Change {
  const databases = new Map(state.databases).set(databaseId, next);
  const before = state.databases.get(databaseId)?.view;
  if (!next.view?.editable || next.view === before) return { databases };
  const now = new Set(next.view.elements.map(({ guid }) => guid));
  const vanished = (before?.elements ?? []).map(({ guid }) => guid).filter((id) => !now.has(id));
  const selected = without(state.selected, vanished);
  return {
    databases,
    // Worksheets have no revision.
    sent: editsMissingIn(state.sent, null, now),
    selected,
    pickedHole: holeFor(state.pickedHole, selected),
  };
}

function withoutView({ openViews, activeViewId }: State, id: string): Change {
  const at = openViews.findIndex((view) => view.id === id);
  if (at < 0 || openViews.length === 1) return {};
  const left = openViews.filter((view) => view.id !== id);
  if (id !== activeViewId) return { openViews: left };
  return { openViews: left, activeViewId: (left[at] ?? left.at(-1))?.id ?? null, pickedHole: null };
}
