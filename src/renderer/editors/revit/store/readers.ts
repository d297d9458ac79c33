import type { PlanDocument, PlanElement, PlanStory } from '../../../../shared/cad/plan';
import { lacksChanges } from '../../../../shared/cad/revision';
import type { SceneFilter } from '../../../plans/planTypes';
import type {
  RevitDocState,
  RevitOpenView,
  RevitShownPlan,
  RevitViewControls,
  RevitViewOverrides,
  RevitViewRecord,
} from '../editorTypes';

/** Functions for the open views of a tab: which Revit view they show, and what they draw. */

export const REVIT_3D_VIEW: RevitOpenView = { id: '3d', kind: '3d', story: null, title: '{3D}' };

const STORY_PLAN = 'plan:';

export function storyPlanView(story: number, plan: PlanDocument | null): RevitOpenView {
  const title = storyOf(plan, story)?.name ?? `Level ${story}`;
  return { id: `${STORY_PLAN}${story}`, kind: 'plan', story, title };
}

export const isPlanKind = (kind: RevitOpenView['kind'] | undefined): kind is 'plan' | 'ceiling' =>
  kind === 'plan' || kind === 'ceiling';

/** Whether the view shows the plan of the model at a level. */
export const isStoryPlanView = ({ id }: Pick<RevitOpenView, 'id'>): boolean => id.startsWith(STORY_PLAN);

/** Whether the view has a plan of its own, read separately from the plan of the model. */
export const usesViewPlan = (view: RevitOpenView | undefined): boolean =>
  view !== undefined && isPlanKind(view.kind) && !isStoryPlanView(view) && view.story !== null;

/** Returns the view with the current name of its story. */
export const renamedView = (view: RevitOpenView, plan: PlanDocument): RevitOpenView =>
  isStoryPlanView(view) && view.story !== null ? storyPlanView(view.story, plan) : view;

export function activeRevitView({
  openViews,
  activeViewId,
}: Pick<RevitDocState, 'openViews' | 'activeViewId'>): RevitOpenView | undefined {
  return openViews.find(({ id }) => id === activeViewId) ?? openViews[0];
}

export const storyOf = (
  plan: Pick<PlanDocument, 'stories'> | null,
  index: number | null | undefined,
): PlanStory | undefined => plan?.stories.find((story) => story.index === index);

/** Returns the elements of all edits to which Revit has yet to respond. */
export const sendingIds = ({ optimistic }: Pick<RevitDocState, 'optimistic'>): readonly string[] =>
  [...optimistic.sent.values()].flatMap(({ ids, until }) => (until === undefined ? ids : []));

/** Returns the number of placements that Revit has yet to create. */
export const placingCount = ({ optimistic }: Pick<RevitDocState, 'optimistic'>): number =>
  [...optimistic.added.values()].filter(({ created }) => created === null).length;

export const NO_OVERRIDES: RevitViewOverrides = { hidden: [], isolated: null, reveal: false };

export function activeViewOverrides(
  state: Pick<RevitDocState, 'openViews' | 'activeViewId' | 'viewOverrides'>,
): RevitViewOverrides {
  return state.viewOverrides.get(activeRevitView(state)?.id ?? '') ?? NO_OVERRIDES;
}

/** Whether the plan draws elements that Revit hides in the view. The tool for spaces shows all rooms. */
export const showsHiddenInView = ({ tool }: Pick<RevitDocState, 'tool'>): boolean => tool === 'space';

/**
 * Returns undefined if the filter would hide nothing. `hiding` are elements whose deletion Revit has not
 * confirmed.
 */
export function revitSceneFilter(
  { hidden, isolated, reveal }: RevitViewOverrides,
  hiding: ReadonlySet<string>,
  showHiddenInView: boolean,
): SceneFilter | undefined {
  const hiddenIds = new Set(reveal ? hiding : [...hiding, ...hidden]);
  const isolatedIds = reveal || isolated === null ? null : new Set(isolated);
  if (hiddenIds.size === 0 && isolatedIds === null && !showHiddenInView) return undefined;
  return {
    hidden: hiddenIds,
    ...(isolatedIds && { isolated: isolatedIds }),
    ...(showHiddenInView && { showHiddenInView }),
  };
}

/** Whether the details of an element must be read, because they are unknown or outdated. */
export function lacksDetails({ details }: Pick<RevitDocState, 'details'>, id: string): boolean {
  const known = details.get(id);
  return !known || known.changedAt !== undefined;
}

/** Whether others have changed an element in Revit, and the active view still shows it as it was. */
export const lacksOthersChange = (
  state: Pick<RevitDocState, 'plan' | 'viewPlans' | 'openViews' | 'activeViewId' | 'othersChanges'>,
  id: string,
): boolean => lacksChanges(revitPlanForView(state)?.revision, state.othersChanges.get(id));

type ElementsById = ReadonlyMap<string, PlanElement>;

const NO_ELEMENTS: ElementsById = new Map();
const elementMaps = new WeakMap<readonly PlanElement[], Map<number | null, ElementsById>>();

/**
 * Returns elements by id. Revit draws an element once per story: the one on the given story is preferred,
 * otherwise the first is used.
 */
export function revitElementsById(
  plan: Pick<PlanDocument, 'elements'> | null,
  story: number | null = null,
): ElementsById {
  if (!plan) return NO_ELEMENTS;
  const maps = elementMaps.get(plan.elements) ?? new Map<number | null, ElementsById>();
  elementMaps.set(plan.elements, maps);
  const known = maps.get(story);
  if (known) return known;
  const found = new Map<string, PlanElement>();
  for (const element of plan.elements) {
    if (!found.has(element.guid) || element.story === story) found.set(element.guid, element);
  }
  maps.set(story, found);
  return found;
}

type ViewSources = Pick<RevitDocState, 'plan' | 'views' | 'viewPlans'>;

/** Returns Revit's record of an open plan view. */
export function revitViewRecordOfTab(
  { plan, views }: Pick<ViewSources, 'plan' | 'views'>,
  view: RevitOpenView | undefined,
): RevitViewRecord | null {
  if (!view || !isPlanKind(view.kind)) return null;
  const recordOf = (id: number | undefined) => views.find((record) => record.id === id) ?? null;
  if (!isStoryPlanView(view)) return recordOf(view.viewId);
  const story = storyOf(plan, view.story);
  // Null means that Revit has no view for this story. Undefined means that it has not been checked.
  if (!story || story.revitViewId === null) return null;
  if (story.revitViewId !== undefined) return recordOf(story.revitViewId);
  return (
    views.find(
      ({ type, is_template, level_id }) =>
        type === 'FloorPlan' && !is_template && level_id === (story.revitId ?? Number.NaN),
    ) ?? null
  );
}

export function revitViewIdOf(
  state: Pick<ViewSources, 'plan' | 'views'>,
  view: RevitOpenView | undefined,
): number | null {
  if (!view || !isPlanKind(view.kind)) return null;
  if (!isStoryPlanView(view)) return view.viewId ?? null;
  return storyOf(state.plan, view.story)?.revitViewId ?? revitViewRecordOfTab(state, view)?.id ?? null;
}

/** Whether both show the same Revit view, as a plan or as an image. */
export function isSameRevitView(
  state: Pick<ViewSources, 'plan' | 'views'>,
  one: RevitOpenView,
  other: RevitOpenView,
): boolean {
  const idOf = (view: RevitOpenView) => revitViewIdOf(state, view) ?? view.viewId ?? null;
  return idOf(one) !== null && idOf(one) === idOf(other);
}

export interface RevitViewInfo {
  /** 100 for 1:100. */
  readonly scale: number;
  readonly sheet: { readonly number: string; readonly name: string | null } | null;
  readonly name: string | null;
}

export const sheetOfRecord = (record: RevitViewRecord | null | undefined): RevitViewInfo['sheet'] =>
  record?.placed_on ? { number: record.placed_on.sheet_number, name: record.placed_on.sheet_name } : null;

/** Returns the number of a sheet, followed by its name if it has one. */
export const sheetTitle = ({ number, name }: NonNullable<RevitViewInfo['sheet']>): string =>
  name ? `${number} - ${name}` : number;

/** Returns the title under which a view is opened. */
export const viewTitle = ({ sheet, name }: Pick<RevitViewRecord, 'sheet' | 'name'>): string =>
  sheet ? sheetTitle(sheet) : name;

export function revitViewInfo(state: ViewSources, view: RevitOpenView | undefined): RevitViewInfo {
  const record = revitViewRecordOfTab(state, view);
  const isStoryPlan = view !== undefined && isStoryPlanView(view);
  const shown = view && !isStoryPlan ? state.viewPlans.get(view.id) : undefined;
  const story = isStoryPlan ? storyOf(state.plan, view.story) : undefined;
  const scale = shown?.scale ?? record?.scale ?? story?.viewScale ?? 100;
  return {
    scale: scale > 0 ? scale : 100,
    sheet:
      (shown?.status === 'ready' ? shown.sheet : null) ?? sheetOfRecord(record) ?? story?.viewSheet ?? null,
    name: record?.name ?? shown?.viewName ?? null,
  };
}

/**
 * Returns an element as shown in the active view, which may include elements that the plan of the story
 * lacks.
 */
export function shownRevitElement(
  state: Pick<RevitDocState, 'plan' | 'viewPlans' | 'openViews' | 'activeViewId'>,
  id: string,
): PlanElement | undefined {
  const story = activeRevitView(state)?.story ?? null;
  return (
    revitElementsById(revitPlanForView(state), story).get(id) ?? revitElementsById(state.plan, story).get(id)
  );
}

const emptyPlans = new WeakMap<PlanDocument, PlanDocument>();
const composedPlans = new WeakMap<
  RevitShownPlan,
  { readonly of: PlanDocument; readonly story: number | null; readonly plan: PlanDocument }
>();

/** Returns the plan that a view draws and snaps to. Returns the same object until the plan changes. */
export function revitPlanForView(
  state: Pick<RevitDocState, 'plan' | 'viewPlans' | 'openViews' | 'activeViewId'>,
  view: RevitOpenView | undefined = activeRevitView(state),
): PlanDocument | null {
  const { plan } = state;
  if (!plan || !view || !usesViewPlan(view)) return plan;
  const shown = state.viewPlans.get(view.id);
  if (!shown) {
    const empty = emptyPlans.get(plan) ?? { ...plan, elements: [] };
    emptyPlans.set(plan, empty);
    return empty;
  }
  const last = composedPlans.get(shown);
  if (last?.of === plan && last.story === view.story) return last.plan;
  const composed = composePlan(plan, view, shown);
  composedPlans.set(shown, { of: plan, story: view.story, plan: composed });
  return composed;
}

const visiblePlans = new WeakMap<
  PlanDocument,
  { readonly overrides: RevitViewOverrides; readonly showsAll: boolean; readonly visible: PlanDocument }
>();

/**
 * Returns the plan of the active view without hidden elements, to which tools must not snap. The result stays the
 * same object until something changes, because each new plan needs a new snap index.
 */
export function visibleRevitPlan(
  state: Pick<RevitDocState, 'plan' | 'viewPlans' | 'openViews' | 'activeViewId' | 'viewOverrides' | 'tool'>,
): PlanDocument | null {
  const plan = revitPlanForView(state);
  const showsAll = showsHiddenInView(state);
  const overrides = activeViewOverrides(state);
  if (!plan || overrides.reveal) return plan;
  const known = visiblePlans.get(plan);
  if (known?.overrides === overrides && known.showsAll === showsAll) return known.visible;
  const hidden = new Set(overrides.hidden);
  const isolated = overrides.isolated && new Set(overrides.isolated);
  const elements = plan.elements.filter(
    ({ guid, hiddenInView }) =>
      (showsAll || !hiddenInView) && !hidden.has(guid) && (isolated?.has(guid) ?? true),
  );
  const visible = elements.length === plan.elements.length ? plan : { ...plan, elements };
  visiblePlans.set(plan, { overrides, showsAll, visible });
  return visible;
}

function composePlan(plan: PlanDocument, view: RevitOpenView, shown: RevitShownPlan): PlanDocument {
  const { cutHeight, scale, sheet, viewId, revision } = shown;
  return {
    ...plan,
    revision,
    elements: shown.status === 'ready' ? shown.elements : [],
    stories: plan.stories.map((story) =>
      story.index === view.story
        ? {
            ...story,
            ...(cutHeight !== null && { cutHeight }),
            ...(scale !== null && { viewScale: scale }),
            revitViewId: viewId ?? view.viewId ?? null,
            viewSheet: sheet ?? null,
          }
        : story,
    ),
  };
}

const DETAIL_LEVELS: readonly RevitViewControls['detailLevel'][] = ['Coarse', 'Medium', 'Fine'];

/** Returns the user's settings for a view, or its defaults. */
export function revitViewControlsDefault(
  { viewControls, views }: Pick<RevitDocState, 'viewControls' | 'views'>,
  view: RevitOpenView | undefined,
): RevitViewControls {
  if (!view) return { visualStyle: 'hidden_line', detailLevel: 'Medium' };
  const set = viewControls.get(view.id);
  if (set) return set;
  if (view.kind === '3d') return { visualStyle: 'shaded', detailLevel: 'Fine' };
  const own = view.kind === 'image' ? views.find(({ id }) => id === view.viewId)?.detail_level : null;
  const detailLevel = DETAIL_LEVELS.find((level) => level === own) ?? 'Medium';
  return { visualStyle: 'hidden_line', detailLevel };
}
