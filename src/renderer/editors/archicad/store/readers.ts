import type { ArchicadLiveState } from '../../../../shared/cad/archicad/link';
import {
  type PlanDocument,
  type PlanElement,
  type PlanStory,
  type ViewDatabase,
  type ViewDrawing,
  WORKSHEET_STORY,
} from '../../../../shared/cad/plan';
import { covers, sessionOf } from '../../../../shared/cad/revision';
import type { ArchicadEditorState, EditorView, ViewKind } from '../editorTypes';

type State = ArchicadEditorState;
type WorksheetView = Extract<EditorView, { kind: 'database' }> & { readonly dbKind: 'Worksheet' };

export const VIEW_3D: EditorView = { id: '3d', kind: '3d', title: '3D / All' };

const planViewId = (story: number): string => `plan:${story}`;
export const databaseViewId = (databaseId: string): string => `db:${databaseId}`;

export function planViewOf({ index, name }: PlanStory): EditorView {
  return { id: planViewId(index), kind: 'plan', title: name, story: index };
}

export function activeView({ openViews, activeViewId }: Pick<State, 'openViews' | 'activeViewId'>) {
  return openViews.find(({ id }) => id === activeViewId) ?? openViews[0] ?? null;
}

export function isWorksheetView(view: EditorView | null): view is WorksheetView {
  return view?.kind === 'database' && view.dbKind === 'Worksheet';
}

/** Whether the user can draw in a view. */
export function isPlanOrWorksheetView(view: EditorView | null): boolean {
  return view?.kind === 'plan' || isWorksheetView(view);
}

export function viewKindOf(view: EditorView | null): ViewKind {
  if (view?.kind === 'plan' || view?.kind === '3d') return view.kind;
  if (isWorksheetView(view)) return 'worksheet';
  return view && ['Layout', 'MasterLayout', 'Drawing'].includes(view.dbKind) ? 'layout' : 'other';
}

/** Returns the id of the active worksheet, or null if another kind of view is active. */
export function activeDatabaseId(state: State): string | null {
  const view = activeView(state);
  return isWorksheetView(view) ? view.databaseId : null;
}

/**
 * Returns the worksheet that contains an element, or null for the floor plan. The user may have opened
 * another view since the element was selected.
 */
export function databaseOfElement(state: State, id: string | undefined): string | null {
  const contains = (elements: readonly PlanElement[] = []) => elements.some(({ guid }) => guid === id);
  const active = activeDatabaseId(state);
  if (id === undefined || contains(planOfDatabase(state, active)?.elements)) return active;
  if (contains(state.plan?.elements)) return null;
  const worksheet = [...state.databases].find(([, { view }]) => view?.editable && contains(view.elements));
  return worksheet?.[0] ?? active;
}

/** Returns the plan that edits of the active view refer to. A worksheet counts as a plan with one story. */
export function activePlan(state: State): PlanDocument | null {
  return planOfDatabase(state, activeDatabaseId(state)) ?? state.plan;
}

/**
 * Returns the plan of a worksheet, or of the project if `databaseId` is null. Returns null until it has been
 * read.
 */
export function planOfDatabase({ plan, databases }: State, databaseId: string | null): PlanDocument | null {
  if (databaseId === null) return plan;
  const drawing = databases.get(databaseId)?.view;
  return plan && drawing ? worksheetPlan(plan, drawing) : null;
}

/** Whether a drawing shows everything that Archicad has carried out for this tab. */
export function showsOwnEdits({ plan, databases, revisionAfter }: State, databaseId: string | null): boolean {
  if (databaseId !== null) {
    const { stale = false, isReading = false } = databases.get(databaseId) ?? {};
    return !stale && !isReading;
  }
  const session = sessionOf(revisionAfter);
  // Revisions of different sessions can't be compared. The plan has then been read again since.
  return session === null || session !== sessionOf(plan?.revision) || covers(plan?.revision, revisionAfter);
}

const worksheetPlans = new WeakMap<ViewDrawing, { readonly of: PlanDocument; readonly plan: PlanDocument }>();

/** Returns the same object until the drawing changes, so that components don't render again. */
function worksheetPlan(plan: PlanDocument, drawing: ViewDrawing): PlanDocument {
  const known = worksheetPlans.get(drawing);
  if (known?.of === plan) return known.plan;
  const { name, scale, elements } = drawing;
  const story = { index: WORKSHEET_STORY, name, level: 0, height: 0, viewScale: scale };
  const made = { ...plan, stories: [story], activeStory: WORKSHEET_STORY, elements };
  worksheetPlans.set(drawing, { of: plan, plan: made });
  return made;
}

/** Returns a text such as "2. First Floor" for a story, and the title for other views. */
export function viewTabTitle(view: EditorView, plan: PlanDocument | null): string {
  return view.kind === 'plan' && storyOf(view, plan) ? `${view.story}. ${viewName(view, plan)}` : view.title;
}

export function viewName(view: EditorView, plan: PlanDocument | null): string {
  return storyOf(view, plan)?.name ?? view.title;
}

function storyOf(view: EditorView, plan: PlanDocument | null): PlanStory | undefined {
  return view.kind === 'plan' ? plan?.stories.find(({ index }) => index === view.story) : undefined;
}

export function titleOfDatabase({ referenceId, name }: ViewDatabase, otherwise: string): string {
  return [referenceId, name].filter(Boolean).join(' ') || otherwise;
}

/** Returns the reason why nothing can be written to Archicad, or null. */
export function liveWriteBlock(live: ArchicadLiveState | null): string | null {
  if (live?.state === 'live' && live.tracking) return null;
  return live?.addonProblem || live?.message || 'Dolva is not following this project in Archicad yet';
}

/**
 * Returns why an edit was not sent, or null if it can be. The message of an offline project begins with the
 * reason. What follows is about the plan, not about the edit.
 */
export function unsentReason(live: ArchicadLiveState | null): string | null {
  const block = liveWriteBlock(live);
  const isAway = live?.state === 'offline' && !live.addonProblem;
  return block && `not done. ${isAway ? `${block.split(/[,;.]/, 1)}.` : block}`;
}

/** Whether Archicad has yet to respond to an edit. */
export const isSending = ({ sent }: Pick<State, 'sent'>): boolean =>
  sent.some(({ until }) => until === undefined);

/** Whether a tool has started something that another command would interrupt. */
export function commandInProgress(state: State): boolean {
  const { modifyTool, boxPending, drawTool, toolUi, petPalette } = state;
  // The pet palette is only an offer after a click on the selection. Any other command replaces it.
  if (petPalette !== null) return false;
  if (modifyTool !== null || boxPending) return true;
  if (drawTool === null || drawTool === 'measure' || drawTool === 'guide') return false;
  return !['', 'start', 'place', '0'].includes(toolUi?.phase ?? '');
}

/** Whether a selection reported by Archicad only repeats what the editor selected. */
export function selectionEchoActive({ selectionEcho }: State, ids: readonly string[]): boolean {
  if (!selectionEcho || Date.now() >= selectionEcho.until) return false;
  const held = selectionEcho.ids && new Set(selectionEcho.ids);
  return !held || ids.every((id) => held.has(id));
}

/** Returns the preferred story if it exists, otherwise the active or the first one. */
export function storyForPlanTab(
  { stories, activeStory }: PlanDocument,
  preferred?: number,
): PlanStory | undefined {
  return [preferred, activeStory]
    .map((index) => stories.find((story) => story.index === index))
    .concat(stories[0])
    .find((story) => story !== undefined);
}

/** Returns the scale of the active view, such as 100 for 1:100. */
export function drawingScale(state: State): number {
  const view = activeView(state);
  if (view?.kind === 'database') return state.databases.get(view.databaseId)?.view?.scale ?? 100;
  const index = view?.kind === 'plan' ? view.story : state.plan?.activeStory;
  const story = state.plan?.stories.find((known) => known.index === index);
  return state.windowScale ?? story?.viewScale ?? 100;
}

/** Returns messages for the user, one per line: what the active drawing lacks, or why it is outdated. */
export function drawingWarnings(state: State): string {
  const view = activeView(state);
  if (view?.kind === 'database') {
    const { view: drawing, message = '' } = state.databases.get(view.databaseId) ?? {};
    return drawing ? message : '';
  }
  return [...new Set(state.plan?.warnings)].join('\n');
}
