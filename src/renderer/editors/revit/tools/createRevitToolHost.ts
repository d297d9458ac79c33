import type { PlanStory } from '../../../../shared/cad/plan';
import { snapIndexFor } from '../../../plans/snap/snapIndexFor';
import type { SnapPrefs } from '../../../plans/snap/snapTypes';
import { DrawingToolSession } from '../../../plans/tools/DrawingToolSession';
import type { ToolSpec } from '../../../plans/tools/toolTypes';
import type {
  RevitDocState,
  RevitDocStore,
  RevitEditsController,
  RevitTargetView,
  RevitToolHost,
  RevitToolSpec,
} from '../editorTypes';
import {
  activeRevitView,
  isPlanKind,
  revitElementsById,
  revitPlanForView,
  revitViewIdOf,
  revitViewInfo,
  storyOf,
} from '../store/views';

/** Runs the tools of one tab. */
export function createRevitToolHost(
  store: RevitDocStore,
  edits: RevitEditsController,
  snapPrefs: () => SnapPrefs,
): RevitToolHost {
  const state = () => store.getState();
  // The tools that start here are the editor's own.
  const ours = (spec: ToolSpec<RevitDocState>) => spec as RevitToolSpec;
  return new DrawingToolSession<RevitDocState>({
    story: () => shownStory(state()),
    snaps(story, onReady, force) {
      const plan = revitPlanForView(state());
      return plan && snapIndexFor(plan, story.index, onReady, force);
    },
    snapPrefs,
    canStart: (spec) => {
      const kind = activeRevitView(state())?.kind;
      return kind !== undefined && ours(spec).views.includes(kind);
    },
    makeTool(spec, context) {
      const targetView = () => revitTargetView(state());
      const placement = () => state().placement;
      return ours(spec).create({ ...context, ...{ store, edits, targetView, placement } }, ours(spec));
    },
    publishUi: (toolUi) => store.setState({ toolUi }),
    setTool: (tool) => {
      if (tool !== null || state().tool !== null) state().setTool(tool);
    },
    toolRunning: ({ tool }) => tool !== null,
    setLastPlaced: (lastPlaced) => store.setState({ lastPlaced }),
    selectPlaced(placed) {
      const { plan, details } = state();
      const elements = revitElementsById(plan);
      const known = placed.filter((id) => elements.has(id) || details.get(id));
      if (known.length > 0) state().setSelected(known);
    },
    subscribe: store.subscribe,
  });
}

/** The story that tools work on. */
function shownStory(state: RevitDocState): PlanStory | null {
  const { plan } = state;
  const view = activeRevitView(state);
  const index = view && isPlanKind(view.kind) && view.story !== null ? view.story : plan?.activeStory;
  return storyOf(plan, index ?? plan?.stories[0]?.index) ?? null;
}

function revitTargetView(state: RevitDocState): RevitTargetView | null {
  const view = activeRevitView(state);
  const id = revitViewIdOf(state, view);
  if (!view || id === null) return null;
  const { scale, sheet, name } = revitViewInfo(state, view);
  return { id, name: name ?? view.title, scale, sheet };
}
