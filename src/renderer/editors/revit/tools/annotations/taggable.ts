import type { PlanElement } from '../../../../../shared/cad/plan';
import type { RevitDocState, RevitToolContext } from '../../editorTypes';
import { revitPlanForView } from '../../store/readers';
import { revitElementCategory } from '../placement/plan';

/** Tag categories, keyed by the category of the tagged elements. */
const revitTagCategories: Readonly<Record<string, string>> = {
  OST_Doors: 'OST_DoorTags',
  OST_Windows: 'OST_WindowTags',
  OST_Walls: 'OST_WallTags',
  OST_Rooms: 'OST_RoomTags',
  OST_MEPSpaces: 'OST_MEPSpaceTags',
  OST_Areas: 'OST_AreaTags',
  OST_DuctCurves: 'OST_DuctTags',
  OST_PipeCurves: 'OST_PipeTags',
  OST_CableTray: 'OST_CableTrayTags',
  OST_Conduit: 'OST_ConduitTags',
  OST_DuctTerminal: 'OST_DuctTerminalTags',
  OST_MechanicalEquipment: 'OST_MechanicalEquipmentTags',
  OST_PlumbingFixtures: 'OST_PlumbingFixtureTags',
  OST_LightingFixtures: 'OST_LightingFixtureTags',
  OST_ElectricalEquipment: 'OST_ElectricalEquipmentTags',
  OST_ElectricalFixtures: 'OST_ElectricalFixtureTags',
  OST_Furniture: 'OST_FurnitureTags',
  OST_Casework: 'OST_CaseworkTags',
  OST_GenericModel: 'OST_GenericModelTags',
  OST_SpecialityEquipment: 'OST_SpecialityEquipmentTags',
  OST_Columns: 'OST_ColumnTags',
  OST_StructuralColumns: 'OST_StructuralColumnTags',
  OST_StructuralFraming: 'OST_StructuralFramingTags',
  OST_Floors: 'OST_FloorTags',
  OST_Ceilings: 'OST_CeilingTags',
  OST_Roofs: 'OST_RoofTags',
  OST_Stairs: 'OST_StairsTags',
  OST_StairsRailing: 'OST_StairsRailingTags',
};

type Store = Pick<RevitToolContext, 'store'>;

/** Returns the built-in name of the element's category, or null if the element can't be tagged. */
export function taggableCategory(context: Store, element: PlanElement): string | null {
  if (element.annotation || element.type === 'Grid') return null;
  const builtin = revitElementCategory(context, element);
  return builtin !== null && Object.hasOwn(revitTagCategories, builtin) ? builtin : null;
}

const taggedIds = new WeakMap<readonly PlanElement[], ReadonlySet<string>>();

/** Returns the ids of the elements to which the tags in the list refer. */
export function taggedIn(elements: readonly PlanElement[]): ReadonlySet<string> {
  const known =
    taggedIds.get(elements) ??
    new Set(
      elements.flatMap(({ annotation }) => (annotation?.kind === 'tag' ? (annotation.tagged ?? []) : [])),
    );
  taggedIds.set(elements, known);
  return known;
}

export function revitCategoryName(context: Store, element: PlanElement): string {
  const builtin = revitElementCategory(context, element);
  const named = context.store.getState().categories.find((category) => category.builtin === builtin);
  return element.category ?? named?.name ?? builtin ?? 'element';
}

export interface UntaggedCount {
  /** Built-in name of the category. */
  readonly builtin: string;
  readonly name: string;
  readonly total: number;
  readonly untagged: number;
}

/** Counts the elements on a story in the active view, and those without a tag, for each category. */
export function scanUntagged(context: Store, story: number): readonly UntaggedCount[] {
  const state: RevitDocState = context.store.getState();
  const shown = (revitPlanForView(state)?.elements ?? []).filter(
    (element) => element.story === story && !element.hiddenInView,
  );
  const tagged = taggedIn(shown);
  const counts = new Map<string, UntaggedCount>();
  for (const element of new Map(shown.map((each) => [each.guid, each])).values()) {
    const builtin = taggableCategory(context, element);
    if (builtin === null) continue;
    const { name, total, untagged } = counts.get(builtin) ?? {
      name: revitCategoryName(context, element),
      total: 0,
      untagged: 0,
    };
    const isMissing = !tagged.has(element.guid);
    counts.set(builtin, { builtin, name, total: total + 1, untagged: untagged + (isMissing ? 1 : 0) });
  }
  return [...counts.values()].sort((one, other) => one.name.localeCompare(other.name));
}

/**
 * Returns the name of the placement value that stores whether a category is selected in Tag All Not Tagged.
 */
export const tagAllKey = (builtin: string): `tagAll:${string}` => `tagAll:${builtin}`;
