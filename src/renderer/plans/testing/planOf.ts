import type { OpeningBlock, PlanDocument, PlanElement, PlanPoint, WallBlock } from '../../../shared/cad/plan';
import type { PlanDrawable, PlanScene, SceneFilter } from '../planTypes';
import { buildPlanScene } from '../scene/buildPlanScene';
import { planStyleMaps } from '../scene/planStyleMaps';
import { archicadHouse } from './archicadHouse';

/** Returns an element with defaults for everything that a test doesn't specify. Its id is its GUID. */
export function planElement(type: string, guid: string, details: Partial<PlanElement> = {}): PlanElement {
  return { guid, type, id: guid, story: 0, layer: 1, drawIndex: 0, ...details };
}

/** Returns a straight wall centred on its axis, 30 cm thick by default. */
export function planWall(
  guid: string,
  a: PlanPoint,
  b: PlanPoint,
  changes: Partial<WallBlock> = {},
): PlanElement {
  const { width = 0.3 } = changes;
  const left = width / 2;
  const right = width / 2;
  return planElement('Wall', guid, { wall: { a, b, z: 0, width, left, right, flipped: false, ...changes } });
}

/** Returns a door, 1 m wide by default, in a wall that runs east from the origin. */
export function planDoor(
  guid: string,
  owner: string,
  centerOffset: number,
  changes: Partial<OpeningBlock> = {},
): PlanElement {
  const hand = { reflected: false, oSide: true, refSide: true };
  const sizes = { width: 1, height: 2, sillHeight: 0, centerOffset };
  const opening: OpeningBlock = { kind: 'door', owner, ...sizes, ...hand, ...changes };
  const half = opening.width / 2;
  return planElement(opening.kind === 'door' ? 'Door' : 'Window', guid, {
    opening,
    box: { xMin: centerOffset - half, xMax: centerOffset + half, yMin: -0.15, yMax: 0.15, zMin: 0, zMax: 2 },
  });
}

/** Returns a plan with the attributes and stories of the Archicad house. */
export function planOf(elements: readonly PlanElement[], changes: Partial<PlanDocument> = {}): PlanDocument {
  return { ...archicadHouse, elements, ...changes };
}

export function sceneOf(document: PlanDocument, story = 0, filter?: SceneFilter, scale?: number): PlanScene {
  return buildPlanScene(document, story, planStyleMaps(document), filter, scale);
}

/** Returns the drawables of one kind that a single element produces. */
export function drawn<Kind extends PlanDrawable['kind']>(
  element: PlanElement,
  kind: Kind,
  changes?: Partial<PlanDocument>,
): Extract<PlanDrawable, { kind: Kind }>[] {
  const isOfKind = (drawable: PlanDrawable): drawable is Extract<PlanDrawable, { kind: Kind }> =>
    drawable.kind === kind;
  return sceneOf(planOf([element], changes)).drawables.filter(isOfKind);
}
