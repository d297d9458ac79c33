import type { PlanDocument } from '../../../../shared/cad/plan';
import type { PlanScene, SceneFilter } from '../../../plans/planTypes';
import { buildPlanScene } from '../../../plans/scene/buildPlanScene';
import { planStyleMaps } from '../../../plans/scene/planStyleMaps';

/**
 * Scenes of a story: the last filtered one, and the one without a filter, which is kept so that showing all
 * elements again is fast.
 */
interface StoryScenes {
  whole?: PlanScene;
  filtered?: { readonly key: string; readonly scene: PlanScene };
}

const scenes = new WeakMap<PlanDocument, Map<string, StoryScenes>>();

/** Returns the scene of a story. Returns the same object until the plan or the filter changes. */
export function revitSceneFor(
  plan: PlanDocument,
  story: number,
  scale: number,
  filter: SceneFilter | undefined,
): PlanScene {
  const ofPlan = scenes.get(plan) ?? new Map<string, StoryScenes>();
  scenes.set(plan, ofPlan);
  const place = `${story} ${scale}`;
  const known = ofPlan.get(place) ?? {};
  ofPlan.set(place, known);
  const build = () => buildPlanScene(plan, story, planStyleMaps(plan), filter, scale);
  if (!filter) {
    known.whole ??= build();
    return known.whole;
  }
  const key = filterKey(filter);
  if (known.filtered?.key !== key) known.filtered = { key, scene: build() };
  return known.filtered.scene;
}

function filterKey({ hidden = new Set(), isolated, showHiddenInView = false }: SceneFilter): string {
  return JSON.stringify([[...hidden].sort(), isolated ? [...isolated].sort() : null, showHiddenInView]);
}
