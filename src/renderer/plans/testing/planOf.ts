import type { PlanDocument, PlanElement } from '../../../shared/cad/plan';
import type { PlanDrawable, PlanScene, SceneFilter } from '../planTypes';
import { buildPlanScene } from '../scene/buildPlanScene';
import { planStyleMaps } from '../scene/planStyleMaps';
import { archicadHouse } from './archicadHouse';

/** An element of which a test names only what matters; its ID is its GUID. */
export function planElement(type: string, guid: string, details: Partial<PlanElement> = {}): PlanElement {
  return { guid, type, id: guid, story: 0, layer: 1, drawIndex: 0, ...details };
}

/** With the attributes and stories of the house. */
export function planOf(elements: readonly PlanElement[], changes: Partial<PlanDocument> = {}): PlanDocument {
  return { ...archicadHouse, elements, ...changes };
}

export function sceneOf(document: PlanDocument, story = 0, filter?: SceneFilter, scale?: number): PlanScene {
  return buildPlanScene(document, story, planStyleMaps(document), filter, scale);
}

/** What a single element draws; of one kind when it is given. */
export function drawn<Kind extends PlanDrawable['kind']>(
  element: PlanElement,
  kind: Kind,
  changes?: Partial<PlanDocument>,
): Extract<PlanDrawable, { kind: Kind }>[] {
  const isOfKind = (drawable: PlanDrawable): drawable is Extract<PlanDrawable, { kind: Kind }> =>
    drawable.kind === kind;
  return sceneOf(planOf([element], changes)).drawables.filter(isOfKind);
}
