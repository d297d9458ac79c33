import type { PlanDocument } from '../../../../shared/cad/plan';
import type { PlanScene, SceneFilter } from '../../../plans/planTypes';
import { buildPlanScene } from '../../../plans/scene/buildPlanScene';
import { planStyleMaps } from '../../../plans/scene/planStyleMaps';

/** What a story was drawn with last, and without any filter: whoever shows all again must not wait for it. */
interface StoryScenes {
  whole?: PlanScene;
  filtered?: { readonly key: string; readonly scene: PlanScene };
}

const scenes = new WeakMap<PlanDocument, Map<string, StoryScenes>>();

/** A story of a plan as it is drawn, the same object for as long as nothing of it changes. */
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
