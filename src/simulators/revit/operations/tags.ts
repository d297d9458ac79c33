import { recordOf, textOf } from '../../frame/values';
import { boundsOf, contains, type Point, plus, type Ring } from '../../geometry/points';
import type { Document } from '../Document';
import { type CategoryId, categories, type Element, isCategory } from '../elements';
import { isShown } from '../planRecords';
import { roofPlanes } from '../roofs';
import { planOf } from '../routes/plans';
import { heightsOf, outlineOf } from '../shapes';
import { type Fields, type Maker, pointIn, refuse, requiredElement, requiredPoint, typeIn } from './making';

/** Categories of the tags for each element category. */
const tagCategories: Partial<Record<CategoryId, CategoryId>> = {
  OST_Doors: 'OST_DoorTags',
  OST_Windows: 'OST_WindowTags',
  OST_Walls: 'OST_WallTags',
  OST_Rooms: 'OST_RoomTags',
  OST_MEPSpaces: 'OST_MEPSpaceTags',
  OST_Floors: 'OST_FloorTags',
  OST_Ceilings: 'OST_CeilingTags',
  OST_Roofs: 'OST_RoofTags',
  OST_Columns: 'OST_ColumnTags',
  OST_StructuralFraming: 'OST_StructuralFramingTags',
  OST_Furniture: 'OST_FurnitureTags',
  OST_DuctCurves: 'OST_DuctTags',
  OST_PipeCurves: 'OST_PipeTags',
  OST_MechanicalEquipment: 'OST_MechanicalEquipmentTags',
  OST_PlumbingFixtures: 'OST_PlumbingFixtureTags',
  OST_LightingFixtures: 'OST_LightingFixtureTags',
  OST_Stairs: 'OST_StairsTags',
};

/** Adds the tag families that are loaded in a new project. */
export function loadTagTypes(document: Document): void {
  for (const category of [...Object.values(tagCategories), 'OST_KeynoteTags'] as const) {
    const family = categories[category].name.replace(/s$/, '');
    document.typeFor({ category, family, name: 'Standard' });
  }
}

function viewIn(document: Document, data: Fields) {
  const view = requiredElement(document, data.view, 'view');
  const level = requiredElement(document, view.level, 'level');
  const isCeiling = view.shape.kind === 'view' && view.shape.type === 'CeilingPlan';
  const plan = planOf(document, level, { view_kind: isCeiling ? 'ceiling' : 'floor', view_ids: [view.id] });
  return { view, isSeen: (element: Element) => isShown(document, element, plan) };
}

/**
 * Returns the element that an annotation refers to, and the view of the annotation. Throws if the view
 * doesn't show the element.
 */
function pointedAt(document: Document, data: Fields) {
  const element = document.elements.get(Number(data.element));
  if (!element) throw refuse(`There is no element ${data.element}`, 'not_found');
  const { view, isSeen } = viewIn(document, data);
  if (!isSeen(element)) throw refuse(`The element does not show in ${view.name}`, 'failed');
  return { element, view };
}

/** Returns the fields that place an annotation on a view and delete it together with its element. */
const beside = ({ id: host }: Element, { id: view, level }: Element) => ({ host, view, level });

const lookOf = ({ leader, orientation }: Fields) => ({
  ...(leader === true && { hasLeader: true }),
  ...(orientation === 'vertical' && { isUpright: true }),
});

function addTag(document: Document, element: Element, view: Element, at: Point, data: Fields): Element {
  const category = tagCategories[element.category];
  const type = document.types.find((each) => each.category === category);
  if (!category || !type) {
    const { name } = categories[element.category];
    throw refuse(`No tag family is loaded for ${name}`, 'not_found');
  }
  const shape = { kind: 'tag', at, ...lookOf(data) } as const;
  return document.add({ category, type: type.id, ...beside(element, view), shape });
}

/**
 * Returns the position of a tag that is placed automatically. With a leader, the tag is next to the element.
 */
function ownPlace(document: Document, element: Element, data: Fields): Point {
  const bounds = boundsOf(outlineOf(document, element));
  if (element.shape.kind === 'room') return element.shape.at;
  if (!bounds) throw refuse('The element has no position in the view', 'failed');
  const middle = { x: (bounds.xMin + bounds.xMax) / 2, y: (bounds.yMin + bounds.yMax) / 2 };
  return data.leader === true ? plus(middle, { x: 0.6, y: 0.6 }) : middle;
}

const tag: Maker = (document, data) => {
  if (data.untagged === undefined) {
    const { element, view } = pointedAt(document, data);
    return [addTag(document, element, view, requiredPoint(data.point, 'point'), data)];
  }
  const category = textOf(recordOf(data.untagged).category);
  if (!isCategory(category)) throw refuse(`There is no category ${category}`, 'not_found');
  const { view, isSeen } = viewIn(document, data);
  const isTagged = ({ id }: Element) =>
    document.hostedBy(id).some(({ shape, view: own }) => shape.kind === 'tag' && own === view.id);
  return [...document.elements.values()]
    .filter((element) => element.category === category && isSeen(element) && !isTagged(element))
    .map((element) => addTag(document, element, view, ownPlace(document, element, data), data));
};

/** Keynotes of the types in each category. */
const keynotes: Partial<Record<CategoryId, string>> = {
  OST_Walls: '04 20 00',
  OST_Floors: '03 30 00',
  OST_Roofs: '07 32 00',
  OST_Doors: '08 14 00',
  OST_Windows: '08 52 00',
};

const keynote: Maker = (document, data) => {
  const { element, view } = pointedAt(document, data);
  const isUser = data.source === 'user';
  const key = isUser ? textOf(data.key) : (keynotes[element.category] ?? '?');
  if (key === '') throw refuse('A user keynote needs a key');
  const { id: type } = typeIn(document, data, 'OST_KeynoteTags');
  const at = requiredPoint(data.point, 'point');
  const shape = { kind: 'tag', at, key, ...lookOf(data) } as const;
  return [document.add({ category: 'OST_KeynoteTags', type, ...beside(element, view), shape })];
};

/**
 * Returns the height above project zero of an element's top or underside at a point, or null if the point
 * isn't on the element.
 */
function elevationAt(document: Document, element: Element, at: Point, isTop: boolean): number | null {
  const { shape } = element;
  if (shape.kind === 'plate') {
    const isOn = contains(shape.outline, at) && !shape.holes.some((hole: Ring) => contains(hole, at));
    return isOn ? heightsOf(document, element)[isTop ? 1 : 0] : null;
  }
  if (shape.kind !== 'roof') return null;
  const [a, b, c] = roofPlanes(shape).find((plane) => contains(plane, at)) ?? [];
  if (!a || !b || !c) return null;
  const turn = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
  const alongB = ((at.x - a.x) * (c.y - a.y) - (c.x - a.x) * (at.y - a.y)) / turn;
  const alongC = ((b.x - a.x) * (at.y - a.y) - (at.x - a.x) * (b.y - a.y)) / turn;
  return a.z + alongB * (b.z - a.z) + alongC * (c.z - a.z) - (isTop ? 0 : shape.thickness);
}

const spotElevation: Maker = (document, data) => {
  const { element, view } = pointedAt(document, data);
  const at = requiredPoint(data.point, 'point');
  const level = elevationAt(document, element, at, data.face !== 'bottom');
  if (level === null) throw refuse('There is no surface of the element at the point', 'failed');
  const { id: type } = typeIn(document, data, 'OST_SpotElevations');
  const { bend, end } = recordOf(data.leader);
  const leader = [bend, end].flatMap((each) => pointIn(each) ?? []);
  const shape = { kind: 'spot', at, level, leader } as const;
  return [document.add({ category: 'OST_SpotElevations', type, ...beside(element, view), shape })];
};

export const tagMakers: Readonly<Record<string, Maker>> = {
  Tag: tag,
  Keynote: keynote,
  SpotElevation: spotElevation,
};
