import { toast } from 'sonner';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { archicadPluginSupports } from '../../../../shared/cad/archicad/plugin';
import { findStory } from '../../../../shared/cad/archicad/storyNumbers';
import type { PlanDocument, PlanPoint, PlanStory } from '../../../../shared/cad/plan';
import type { Stop } from '../../../../shared/lifecycle';
import { snapIndexFor } from '../../../plans/snap/snapIndexFor';
import { canvasScale } from '../../../plans/tools/canvasScale';
import { nearPoint } from '../../../plans/tools/clicks';
import { DrawingToolSession } from '../../../plans/tools/DrawingToolSession';
import type { ToolSpec } from '../../../plans/tools/toolTypes';
import type {
  ArchicadEditorState,
  ArchicadEditorStore,
  ArchicadEdits,
  ArchicadToolContext,
  ArchicadToolSpec,
  EditorView,
} from '../editorTypes';
import {
  activePlan,
  activeView,
  commandInProgress,
  isPlanOrWorksheetView,
  isWorksheetView,
  liveWriteBlock,
  viewTabTitle,
} from '../store/readers';
import { initialDrawSettings, resolveToolValues } from './settings/toolSettings';
import { visiblePlan } from './visiblePlan';

type State = ArchicadEditorState;

/** Ids of the elements that the active tool has placed. */
export type PlacedElements = StoreApi<{ readonly ids: readonly string[] }>;

export const noPlacedElements = (): PlacedElements => createStore(() => ({ ids: [] }));

/** Creates the session that runs the tools of a tab. */
export function createToolSession(
  store: ArchicadEditorStore,
  edits: ArchicadEdits,
  placed: PlacedElements,
): DrawingToolSession<State> {
  const state = () => store.getState();
  // All tools that start here belong to this editor.
  const ours = (spec: ToolSpec<State>) => spec as ArchicadToolSpec;
  const elementsOfShownStory = (plan: PlanDocument | null) => {
    const index = shownStory(state())?.index;
    return plan?.elements.filter(({ story }) => story === index) ?? [];
  };
  let running: ArchicadToolSpec | null = null;
  return new DrawingToolSession<State>({
    story: () => shownStory(state()),
    snaps(story, onReady, force) {
      const plan = visiblePlan(state());
      return plan && snapIndexFor(plan, story.index, onReady, force);
    },
    snapPrefs() {
      const { snapPrefs, snapGrid, snapGridStep } = state();
      return snapGrid ? { ...snapPrefs, grid: snapGridStep } : snapPrefs;
    },
    guideLines: () => state().guides.get(shownStory(state())?.index ?? 0) ?? [],
    canStart(spec) {
      const refusal = toolRefusal(state(), ours(spec));
      if (refusal) toast.message(refusal);
      return refusal === null;
    },
    makeTool(spec, handle) {
      running = ours(spec);
      const { tool, draws } = running;
      const settings = () => state().drawSettings[tool] ?? initialDrawSettings({ draws });
      const defaults = () => state().toolDefaults[tool] ?? null;
      const context: ArchicadToolContext = {
        ...handle,
        store,
        edits,
        settings,
        defaults,
        values: () => resolveToolValues(draws?.settings ?? [], settings().values, defaults()),
        storyElements: () => elementsOfShownStory(visiblePlan(state())),
        allStoryElements: () => elementsOfShownStory(activePlan(state())),
        wand: () => state().wandArmed || state().quickHeld,
        supports: (feature) => archicadPluginSupports(state().live?.addon?.version, feature),
      };
      return spec.create(context, spec);
    },
    publishUi: state().setToolUi,
    setTool(tool) {
      if (tool === null) {
        if (state().modifyTool !== null) state().setModifyTool(null);
        if (state().drawTool !== null) state().setDrawTool(null);
      } else if (running?.draws) state().setDrawTool(tool);
      else state().setModifyTool(tool);
    },
    toolRunning: ({ modifyTool, drawTool }) => modifyTool !== null || drawTool !== null,
    setLastPlaced: (ids) => placed.setState({ ids }),
    selectPlaced: (placed) => state().setSelected(placed),
    selected: () => state().selected,
    subscribe: store.subscribe,
  });
}

/**
 * Returns the view that was active until its story or drawing was deleted in Archicad. Returns null if it still
 * exists, also if the user has closed it.
 */
function deletedView(now: State, before: State): EditorView | null {
  const view = activeView(before);
  const stories = now.plan?.stories;
  // Closing a view doesn't change the plan.
  if (!view || !before.plan || !stories || now.plan === before.plan) return null;
  if (view.kind !== 'plan') return now.openViews.some(({ id }) => id === view.id) ? null : view;
  const story = before.plan.stories.find(({ index }) => index === view.story);
  return story && !findStory(story, stories) ? view : null;
}

/**
 * Ends the active tool if it can't be used any longer, because another view was opened or nothing can be
 * written to Archicad. The user can still complete a shape that was begun before Archicad ended. Tells the user
 * if another view was opened because the active one was deleted.
 */
export function endUnavailableTools(store: ArchicadEditorStore, tools: DrawingToolSession<State>): Stop {
  return store.subscribe((now, before) => {
    const deleted = deletedView(now, before);
    if (deleted) {
      // The next clicks would otherwise draw in the view that is shown instead.
      tools.stop('exit');
      toast.message(`“${viewTabTitle(deleted, before.plan)}” is no longer in the project.`);
      return;
    }
    const isOtherView = now.activeViewId !== before.activeViewId;
    const isDrawing = now.drawTool !== null && commandInProgress(now);
    const mayBeBlocked = !isDrawing && (now.live !== before.live || now.toolUi !== before.toolUi);
    const tool = isOtherView || mayBeBlocked ? tools.active() : null;
    if (tool && toolRefusal(now, tool.spec as ArchicadToolSpec) !== null) tools.stop('exit');
  });
}

/** Returns the scale of the drawing in px per metre. */
export const scaleOf = ({ canvas }: Pick<ArchicadToolContext, 'canvas'>): number => canvasScale(canvas());

/** Returns the story that tools work on. A worksheet has a story of its own. */
export function shownStory(state: State): PlanStory | null {
  const view = activeView(state);
  const plan = activePlan(state);
  if (!plan || !isPlanOrWorksheetView(view)) return null;
  const index = view?.kind === 'plan' ? view.story : plan.activeStory;
  return plan.stories.find((story) => story.index === index) ?? null;
}

/** Returns why a tool can't be used now, or null. */
export function toolRefusal(state: State, { label, draws, selectionFree }: ArchicadToolSpec): string | null {
  const view = activeView(state);
  const writeBlock = liveWriteBlock(state.live);
  if (!draws) {
    if (!shownStory(state)) return `${label} works on a floor plan or a worksheet: open one first.`;
    return (
      writeBlock ?? (selectionFree || state.selected.length > 0 ? null : `${label}: select elements first.`)
    );
  }
  const { kind, worksheets } = draws;
  if (isWorksheetView(view) && worksheets !== true) {
    return worksheets ?? `${label} belongs to the floor plan: worksheets take 2D elements only.`;
  }
  if (!isPlanOrWorksheetView(view)) {
    const where = worksheets === true ? 'a floor plan or a worksheet' : 'a floor plan';
    return `${label} works on ${where}: open one first.`;
  }
  if (kind === null) return null;
  if (state.live?.state !== 'live') return `${label}: open the project in Archicad to draw in it.`;
  return writeBlock && `${label}: ${writeBlock}`;
}

/** Distance in CSS pixels within which two points would make an arc that cannot be seen. */
const SAME_POINT_PX = 3;

/** Whether a point of an arc is so close to the previous one that the click is ignored. */
export function refusesClick(
  context: Pick<ArchicadToolContext, 'canvas'>,
  previous: PlanPoint | undefined,
  point: PlanPoint,
): boolean {
  return nearPoint(previous, point, scaleOf(context), SAME_POINT_PX);
}
