import type { PlanDocument, PlanStory } from '../../../../shared/cad/plan';
import { isNewerRevision, patchedRevision } from '../../../../shared/cad/revision';
import type { RevitPatch } from '../../../../shared/cad/revit/link';
import { mergePlanPatch } from '../../../plans/mergePlanPatch';
import { without } from '../../kit/ids';
import type {
  RevitDocActions,
  RevitDocState,
  RevitGhost,
  RevitOptimisticState,
  RevitShownPlan,
} from '../editorTypes';
import type { SetState } from './createRevitDocStore';
import { withAllStale, withStaleDetails } from './detailsActions';
import { editsMissingIn } from './editActions';
import {
  activeRevitView,
  isPlanKind,
  REVIT_3D_VIEW,
  renamedView,
  storyOf,
  storyPlanView,
  viewTitle,
} from './readers';
import { NO_TOOL } from './toolActions';

type State = RevitDocState;
type Change = Partial<State>;
type Views = Pick<State, 'openViews' | 'activeViewId'>;

const PROGRESS_LINES = 5;

/** Actions for the plan and its changes. */
export function planActions(set: SetState) {
  return {
    startLoading: () =>
      set(() => ({
        phase: 'loading',
        error: null,
        progressLines: [],
        levelProgress: null,
        hovered: null,
        selected: [],
        ...NO_TOOL,
      })),
    setPlan: (plan, prepared) => set((state) => withPlan(state, plan, prepared)),
    setBlocked: (prepared) => set(() => ({ phase: 'blocked', prepared, plan: null, error: null })),
    setError: (error, prepared) => set(() => ({ phase: 'error', error, ...(prepared && { prepared }) })),
    pushProgress: (line) =>
      set(({ progressLines }) => ({ progressLines: [...progressLines, line].slice(-PROGRESS_LINES) })),
    applyPatch: (patch) => set((state) => withPatch(state, patch)),
    setCatalog: (fields) =>
      set((state) => ({
        ...fields,
        catalogLoaded: true,
        ...(fields.views && openViewsAmong(fields.views, state)),
      })),
    setUnread: (unread) => set(() => ({ unread })),
    setRefreshing: (refreshing) => set(() => ({ refreshing })),
    noteReplaced: () =>
      set((state) => ({
        planRefreshes: state.planRefreshes + 1,
        ...withAllStale(state, null),
      })),
  } satisfies Partial<RevitDocActions>;
}

function withPlan(state: State, plan: PlanDocument, prepared: State['prepared']): Change {
  const guids = new Set(plan.elements.map(({ guid }) => guid));
  const views = viewsThatFit(state, plan);
  const story = storyOf(plan, plan.activeStory) ?? plan.stories[0];
  const firstViews = [storyPlanView(story?.index ?? 0, plan), REVIT_3D_VIEW];
  const { optimistic, textEdit } = state;
  return {
    phase: 'ready',
    plan,
    prepared,
    error: null,
    levelProgress: null,
    ...shownViews(views.openViews.length > 0 ? views : { ...views, openViews: firstViews }),
    selected: state.selected.filter((id) => guids.has(id)),
    hovered: null,
    optimistic: {
      // The plan doesn't contain edits to which Revit has not responded.
      sent: new Map([...optimistic.sent].filter(([, { until }]) => until === undefined)),
      added: ghostsWithout(optimistic.added, ({ created }) => created?.every((id) => guids.has(id)) === true),
    },
    viewPlans: new Map(),
    // Keeps text that the user is typing when the plan is read again.
    textEdit: plan.stories.some(({ index }) => index === textEdit?.story) ? textEdit : null,
  };
}

function withPatch(state: State, patch: RevitPatch): Change {
  const { progress, revision, removed, deleted = removed } = patch;
  if (state.phase !== 'ready' || !state.plan) return levelsLeft(progress);
  const viewPlans = patchedViewPlans(state.viewPlans, patch);
  if (patch.views) {
    const read = patch.views.flatMap((view) => view.elements.map(({ guid }) => guid));
    const sent = editsMissingIn(state.optimistic.sent, 'viewIds', read, null);
    return { viewPlans, optimistic: { ...state.optimistic, sent } };
  }
  if (patch.isPartial) return { plan: patchedPlan(state.plan, patch) };

  const plan = patchedPlan(state.plan, patch);
  const views = plan.stories === state.plan.stories ? null : viewsThatFit(state, plan);
  return {
    plan,
    viewPlans,
    revision: newerRevision(state.revision, revision),
    ...levelsLeft(progress),
    ...(views && views.openViews.length > 0 && shownViews(views)),
    // Only deleted elements are deselected: an annotation in another view may be selected although no level
    // plan includes it.
    selected: without(state.selected, deleted),
    hovered: state.hovered !== null && removed.includes(state.hovered) ? null : state.hovered,
    ...(!progress && afterEdit(state, patch)),
  };
}

const levelsLeft = (progress: RevitPatch['progress']): Change =>
  progress ? { levelProgress: progress.done >= progress.total ? null : progress } : {};

/** Returns the changes that follow an edit of the model. Reading more levels has no such effects. */
function afterEdit(state: State, patch: RevitPatch): Change {
  const touched = new Set([...patch.removed, ...patch.elements.map(({ guid }) => guid)]);
  return {
    lastEditAt: Date.now(),
    editCount: state.editCount + 1,
    ...(patch.pending3d ? { pending3d: true } : { stale3d: true }),
    ...withStaleDetails(state, touched, patch.revision),
    optimistic: optimisticAfter(state.optimistic, patch, touched),
  };
}

function optimisticAfter(
  { sent, added }: RevitOptimisticState,
  { revision, removed, deleted = removed }: RevitPatch,
  touched: ReadonlySet<string>,
): RevitOptimisticState {
  const hasReached = (until: string | null) =>
    until !== null && revision !== null && !isNewerRevision(revision, until);
  return {
    // Deleted elements stay hidden, because the 3D model is patched later.
    sent: editsMissingIn(sent, 'ids', without([...touched], deleted), revision),
    added: ghostsWithout(
      added,
      ({ created, until }) =>
        created !== null && (hasReached(until) || created.some((id) => touched.has(id))),
    ),
  };
}

function ghostsWithout(
  ghosts: RevitOptimisticState['added'],
  isDrawn: (ghost: RevitGhost) => boolean,
): RevitOptimisticState['added'] {
  const kept = [...ghosts].filter(([, ghost]) => !isDrawn(ghost));
  return kept.length === ghosts.size ? ghosts : new Map(kept);
}

/** Applies a patch. Stories that haven't changed keep their identity. */
function patchedPlan(plan: PlanDocument, patch: RevitPatch): PlanDocument {
  const { elements, removed, stories, progress, reach, isPartial } = patch;
  const merged = {
    ...mergePlanPatch(withoutUnshown(plan, patch), elements, removed, !progress),
    ...(reach && { revision: patchedRevision(plan.revision, reach), createdAt: new Date().toISOString() }),
    // No further patch will add the missing levels, so the plan must not count as complete.
    ...(isPartial && { revision: null }),
  };
  if (!stories || !haveStoriesChanged(plan.stories, stories)) return merged;
  const indices = new Set(stories.map(({ index }) => index));
  return { ...merged, stories, elements: merged.elements.filter(({ story }) => indices.has(story)) };
}

/** Removes the elements that a story no longer shows, if the patch contains all that it does. */
function withoutUnshown(plan: PlanDocument, { elements, wholeStory }: RevitPatch): PlanDocument {
  if (wholeStory === undefined) return plan;
  const shown = new Set(elements.map(({ guid }) => guid));
  return {
    ...plan,
    elements: plan.elements.filter(({ story, guid }) => story !== wholeStory || shown.has(guid)),
  };
}

const COMPARED = ['name', 'level', 'revitId', 'height', 'cutHeight', 'revitViewId', 'viewScale'] as const;

function haveStoriesChanged(known: readonly PlanStory[], stories: readonly PlanStory[]): boolean {
  const before = new Map(known.map((story) => [story.index, story]));
  return (
    known.length !== stories.length ||
    stories.some((story) => {
      const old = before.get(story.index);
      return (
        !old ||
        COMPARED.some((field) => old[field] !== story[field]) ||
        (old.viewSheet?.number ?? null) !== (story.viewSheet?.number ?? null)
      );
    })
  );
}

function patchedViewPlans(
  viewPlans: State['viewPlans'],
  { views = [], removed, deleted = removed }: RevitPatch,
): State['viewPlans'] {
  const deletedIds = new Set(deleted);
  const changes: [string, RevitShownPlan][] = [];
  for (const [id, shown] of viewPlans) {
    if (shown.status !== 'ready') continue;
    const viewPatch = views.find(({ viewId }) => id === `planview:${viewId}`);
    const replaced = new Set([
      ...deletedIds,
      ...(viewPatch?.removed ?? []),
      ...(viewPatch?.elements ?? []).map(({ guid }) => guid),
    ]);
    const kept = shown.elements.filter(({ guid }) => !replaced.has(guid));
    if (!viewPatch && kept.length === shown.elements.length) continue;
    const elements = [...kept, ...(viewPatch?.elements ?? []).filter(({ guid }) => !deletedIds.has(guid))];
    changes.push([id, { ...shown, elements, revision: viewPatch?.revision ?? shown.revision }]);
  }
  return changes.length === 0 ? viewPlans : new Map([...viewPlans, ...changes]);
}

/**
 * Returns the views whose level still exists, with its current name. When the whole model is read again, its
 * levels may have other numbers.
 */
function viewsThatFit({ openViews, activeViewId, plan: before }: State, plan: PlanDocument): Views {
  const followed = openViews.map((view) => {
    if (!isPlanKind(view.kind)) return view;
    const level = storyOf(before, view.story)?.revitId;
    const story =
      level === undefined ? storyOf(plan, view.story) : plan.stories.find(({ revitId }) => revitId === level);
    return story && renamedView({ ...view, story: story.index }, plan);
  });
  const active = openViews.findIndex(({ id }) => id === activeViewId);
  return {
    openViews: followed.filter((view) => view !== undefined),
    activeViewId: followed[active]?.id ?? null,
  };
}

/** Closes open views that Revit has deleted since they were last listed, and renames the others. */
function openViewsAmong(views: State['views'], state: State): Change {
  const records = new Map(views.map((view) => [view.id, view]));
  const openViews = state.openViews.flatMap((open) => {
    const record = records.get(open.viewId ?? Number.NaN);
    if (record) return { ...open, title: viewTitle(record) };
    return state.views.some(({ id }) => id === open.viewId) ? [] : open;
  });
  return openViews.length > 0 ? shownViews({ openViews, activeViewId: state.activeViewId }) : {};
}

/** Keeps the active view. If it is no longer open, another one is activated and the tool ends. */
function shownViews(views: Views): Change {
  const activeViewId = activeRevitView(views)?.id ?? null;
  return { ...views, activeViewId, ...(activeViewId !== views.activeViewId && NO_TOOL) };
}

const newerRevision = (known: string | null, next: string | null | undefined): string | null =>
  next && isNewerRevision(known, next) ? next : known;
