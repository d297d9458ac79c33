import { useMemo } from 'react';
import type { PlanScene } from '../../../plans/planTypes';
import { sceneWithout } from '../../../plans/scene/sceneWithout';
import { useRevit } from '../editorContext';
import { optimisticElements } from '../edits/optimisticEdits';
import {
  activeRevitView,
  activeViewOverrides,
  isPlanKind,
  revitPlanForView,
  revitSceneFilter,
  revitViewInfo,
  showsHiddenInView,
  usesViewPlan,
} from '../store/readers';
import { revitSceneFor } from './revitScenes';

export interface ShownScene {
  /** Scene with all elements that the view shows. */
  readonly whole: PlanScene;
  /** Scene without elements that are being deleted or moved. The overlay previews those that move. */
  readonly shown: PlanScene;
}

const NONE: ReadonlySet<string> = new Set();

/** Returns the scene of the active plan, or null if there is none. */
export function useShownScene(): ShownScene | null {
  const view = useRevit(activeRevitView);
  const plan = useRevit((state) => revitPlanForView(state));
  const scale = useRevit((state) => revitViewInfo(state, view).scale);
  const overrides = useRevit(activeViewOverrides);
  const showsAll = useRevit(showsHiddenInView);
  const { hidden, moved } = useRevit(optimisticElements);
  // The canvas fits its first scene into the view, so an empty one must not be passed.
  const isRead = useRevit(
    ({ viewPlans }) => !view || !usesViewPlan(view) || viewPlans.get(view.id)?.status === 'ready',
  );
  const story = isPlanKind(view?.kind) ? view?.story : null;
  const whole = useMemo(() => {
    if (!plan || !isRead || typeof story !== 'number') return null;
    return revitSceneFor(plan, story, scale, revitSceneFilter(overrides, NONE, showsAll));
  }, [plan, isRead, story, scale, overrides, showsAll]);
  return useMemo(() => {
    if (!whole) return null;
    return { whole, shown: sceneWithout(whole, new Set([...hidden, ...moved.keys()])) };
  }, [whole, hidden, moved]);
}
