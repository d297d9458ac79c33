import { toast } from 'sonner';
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
  RevitTool,
  RevitToolHost,
  RevitToolSpec,
} from '../editorTypes';
import {
  activeRevitView,
  isPlanKind,
  revitElementsById,
  revitViewIdOf,
  revitViewInfo,
  storyOf,
  visibleRevitPlan,
} from '../store/readers';

/** Creates the host that runs the drawing tools of one tab. */
export function createToolSession(
  store: RevitDocStore,
  edits: RevitEditsController,
  snapPrefs: () => SnapPrefs,
): RevitToolHost {
  const state = () => store.getState();
  // Only tools of the Revit editor are started here.
  const ours = (spec: ToolSpec<RevitDocState>) => spec as RevitToolSpec;
  const targetView = () => revitTargetView(state());
  const session: RevitToolHost = new DrawingToolSession<RevitDocState>({
    story: () => shownStory(state()),
    snaps(story, onReady, force) {
      const plan = visibleRevitPlan(state());
      return plan && snapIndexFor(plan, story.index, onReady, force);
    },
    snapPrefs,
    canStart: (spec) => canStart(store, ours(spec)),
    makeTool(spec, context) {
      // A late response from Revit must not affect the next tool, even if it is the same tool started again.
      const whileItRuns =
        <Arguments extends readonly unknown[]>(act: (...given: Arguments) => void) =>
        (...given: Arguments) => {
          if (session.active() === tool) act(...given);
        };
      const tool: RevitTool = ours(spec).create(
        {
          ...context,
          store,
          edits,
          targetView,
          placement: () => (session.active() === tool ? state().placement : null),
          placed: whileItRuns(context.placed),
          publish: whileItRuns(context.publish),
          redraw: whileItRuns(context.redraw),
          exit: whileItRuns(context.exit),
        },
        ours(spec),
      );
      return tool;
    },
    publishUi: state().setToolUi,
    setTool: (tool) => {
      if (tool !== null || state().tool !== null) state().setTool(tool);
    },
    toolRunning: ({ tool }) => tool !== null,
    setLastPlaced: state().setLastPlaced,
    selectPlaced(placed) {
      const { plan, details } = state();
      const elements = revitElementsById(plan);
      const known = placed.filter((id) => elements.has(id) || details.get(id)?.record);
      if (known.length > 0) state().setSelected(known);
    },
    subscribe: store.subscribe,
  });
  return session;
}

/** Returns whether the tool can start in the active view. If not, shows what to do instead. */
function canStart(store: RevitDocStore, spec: RevitToolSpec): boolean {
  const { label, views, annotates } = spec;
  const view = activeRevitView(store.getState());
  if (!view || !views.includes(view.kind)) {
    if (!(views.every((kind) => kind === 'ceiling') && offerCeilingPlan(store, label))) {
      const where = views.includes('plan') ? 'a plan view' : 'this view';
      toast.message(`${label} works in ${where}: switch to a floor plan first.`);
    }
    return false;
  }
  if (!annotates || revitTargetView(store.getState())) return true;
  toast.message(
    `${label}: this tab shows no Revit plan view to annotate. Open a floor plan from the Project Browser.`,
  );
  return false;
}

/** Offers to open the ceiling plan of the current level. Returns false if no level is known. */
function offerCeilingPlan(store: RevitDocStore, label: string): boolean {
  const { plan, views, openView, ...state } = store.getState();
  const index = activeRevitView(state)?.story ?? plan?.activeStory;
  if (!plan || index === undefined) return false;
  const story = storyOf(plan, index);
  const ceiling = views.find(
    ({ type, is_template, level_id }) =>
      type === 'CeilingPlan' && !is_template && level_id === (story?.revitId ?? Number.NaN),
  );
  const action = story &&
    ceiling && {
      label: `Open ${story.name} ceiling plan`,
      onClick: () =>
        openView({
          id: `planview:${ceiling.id}`,
          kind: 'ceiling',
          story: story.index,
          title: ceiling.name,
          viewId: ceiling.id,
          viewType: ceiling.type,
        }),
    };
  toast.message(`${label} works in a reflected ceiling plan.`, action ? { action } : {});
  return true;
}

/** Returns the story on which tools work. */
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
  const { scale, sheet } = revitViewInfo(state, view);
  return { id, scale, sheet };
}
