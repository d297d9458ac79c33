import type { ArchicadLiveState } from '../../../../shared/cad/archicad/link';
import {
  type PlanDocument,
  type PlanStory,
  type ViewDatabase,
  type ViewDrawing,
  WORKSHEET_STORY,
} from '../../../../shared/cad/plan';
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

/** Whether people can draw in it. */
export function isPlanOrWorksheetView(view: EditorView | null): boolean {
  return view?.kind === 'plan' || isWorksheetView(view);
}

export function viewKindOf(view: EditorView | null): ViewKind {
  if (view?.kind === 'plan' || view?.kind === '3d') return view.kind;
  if (isWorksheetView(view)) return 'worksheet';
  return view && ['Layout', 'MasterLayout', 'Drawing'].includes(view.dbKind) ? 'layout' : 'other';
}

/** The worksheet that is shown. */
export function activeDatabaseId(state: State): string | null {
  const view = activeView(state);
  return isWorksheetView(view) ? view.databaseId : null;
}

/** What edits of the view that is shown are made on: a worksheet counts as a plan of one story. */
export function activePlan(state: State): PlanDocument | null {
  return planOfDatabase(state, activeDatabaseId(state)) ?? state.plan;
}

/** Returns the plan of the project for null, else the worksheet's. Null until it has been read. */
export function planOfDatabase({ plan, databases }: State, databaseId: string | null): PlanDocument | null {
  if (databaseId === null) return plan;
  const drawing = databases.get(databaseId)?.view;
  return plan && drawing ? worksheetPlan(plan, drawing) : null;
}

const worksheetPlans = new WeakMap<ViewDrawing, { readonly of: PlanDocument; readonly plan: PlanDocument }>();

/** The same record each time, so that whoever shows it does not start anew. */
function worksheetPlan(plan: PlanDocument, drawing: ViewDrawing): PlanDocument {
  const known = worksheetPlans.get(drawing);
  if (known?.of === plan) return known.plan;
  const { name, scale, elements } = drawing;
  const story = { index: WORKSHEET_STORY, name, level: 0, height: 0, viewScale: scale };
  const made = { ...plan, stories: [story], activeStory: WORKSHEET_STORY, elements };
  worksheetPlans.set(drawing, { of: plan, plan: made });
  return made;
}

/** "2. First Floor" for a story, else the view's title. */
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

/** Why nothing can be written to Archicad; null when it can. */
export function liveWriteBlock(live: ArchicadLiveState | null): string | null {
  if (live?.state === 'live' && live.tracking) return null;
  return live?.addonProblem || live?.message || 'Dolva is not following this project in Archicad yet';
}

/** A tool has begun something that another command would break off. */
export function commandInProgress(state: State): boolean {
  const { modifyTool, boxPending, drawTool, toolUi, petPalette } = state;
  // What a click on the selection has only offered gives way to whatever is asked for next.
  if (petPalette !== null) return false;
  if (modifyTool !== null || boxPending) return true;
  if (drawTool === null || drawTool === 'measure' || drawTool === 'guide') return false;
  return !['', 'start', 'place', '0'].includes(toolUi?.phase ?? '');
}

/** Whether Archicad's report of a selection only repeats what the editor did. */
export function selectionEchoActive({ selectionEcho }: State, ids: readonly string[]): boolean {
  if (!selectionEcho || Date.now() >= selectionEcho.until) return false;
  const held = selectionEcho.ids && new Set(selectionEcho.ids);
  return !held || ids.every((id) => held.has(id));
}

/** The story that a plan view should show, when the wished one may be gone. */
export function storyForPlanTab(wished: number | null, plan: PlanDocument): PlanStory | undefined {
  const { stories, activeStory } = plan;
  return [wished, activeStory]
    .map((index) => stories.find((story) => story.index === index))
    .concat(stories[0])
    .find((story) => story !== undefined);
}

/** 100 for 1:100: what the view that is shown is drawn for. */
export function drawingScale(state: State): number {
  const view = activeView(state);
  if (view?.kind === 'database') return state.databases.get(view.databaseId)?.view?.scale ?? 100;
  const index = view?.kind === 'plan' ? view.story : state.plan?.activeStory;
  const story = state.plan?.stories.find((known) => known.index === index);
  return state.windowScale ?? story?.viewScale ?? 100;
}

/** For the user, a line each: what the drawing in front lacks, or why it is an earlier one. */
export function drawingWarnings(state: State): string {
  const view = activeView(state);
  if (view?.kind === 'database') {
    const { view: drawing, message = '' } = state.databases.get(view.databaseId) ?? {};
    return drawing ? message : '';
  }
  return [...new Set(state.plan?.warnings)].join('\n');
}
