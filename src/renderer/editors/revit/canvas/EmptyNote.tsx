import { CircleAlert } from 'lucide-react';
import { useShallow } from 'zustand/react/shallow';
import { BusyRing } from '../../../kit/loading/BusyRing';
import type { PlanScene } from '../../../plans/planTypes';
import { EmptyDrawing } from '../../kit/DrawingNote';
import { hasMissingLevels } from '../chrome/statusText';
import { useRevit } from '../editorContext';
import type { RevitDocState } from '../editorTypes';
import { activeRevitView, activeViewOverrides, storyOf, usesViewPlan } from '../store/readers';

interface PlanNote {
  readonly title: string;
  readonly detail?: string | undefined;
  readonly state: 'reading' | 'unread' | 'empty';
}

/** Returns why a plan is empty, or null if it isn't. `scene` is null until the plan has been read. */
function planNote(state: RevitDocState, scene: Pick<PlanScene, 'count'> | null): PlanNote | null {
  const view = activeRevitView(state);
  if (!view) return null;
  const name = storyOf(state.plan, view.story)?.name;
  const isCeiling = view.kind === 'ceiling';
  const read = state.viewPlans.get(view.id);
  if (usesViewPlan(view) && read?.status !== 'ready') {
    const title = {
      loading: isCeiling
        ? `Reading the ceiling plan of ${name ?? 'this level'}…`
        : `Reading ${view.title || 'the floor plan'} from Revit…`,
      none: isCeiling ? 'No reflected ceiling plan' : 'No such floor plan',
      failed: isCeiling ? 'The ceiling plan could not be read' : 'This floor plan could not be read',
    }[read?.status ?? 'loading'];
    return {
      title,
      detail: read?.message,
      state: (read?.status ?? 'loading') === 'loading' ? 'reading' : 'unread',
    };
  }
  // While the user draws the first element, the message would cover it.
  if (scene?.count !== 0 || state.toolUi !== null) return null;
  const { hidden, isolated } = activeViewOverrides(state);
  return {
    state: 'empty',
    title: `Nothing on ${name ?? view.title}`,
    detail: hasMissingLevels(state)
      ? 'Revit was closed before all levels were read. Open the model there to see the others.'
      : state.levelProgress
        ? 'This level is still being read from Revit.'
        : hidden.length > 0 || isolated
          ? 'Everything on this level is hidden by the temporary hide/isolate.'
          : 'No element of the model shows on this level.',
  };
}

/** Message in the middle of an empty plan. */
export function EmptyNote({ scene }: { readonly scene: PlanScene | null }) {
  const note = useRevit(useShallow((shown) => planNote(shown, scene)));
  if (!note) return null;
  const { title, detail, state } = note;
  const icon = {
    reading: <BusyRing />,
    unread: <CircleAlert aria-hidden="true" className="size-5 text-ink-3" />,
    empty: null,
  }[state];
  return <EmptyDrawing icon={icon} title={title} detail={detail} />;
}
