import { type Archicad, REFUSED, Refusal } from '../Archicad';
import { type Element, type Project, perProject } from '../Project';
import { type Fields, guidFor, guidOf, NULL_GUID, newGuid, recordOf, textOf } from '../values';
import { type Commands, carryOut, changeable, each, elementOf, requiredText } from './command';
import { keep } from './settings';

interface Item {
  readonly guid: string;
  readonly system: string;
  readonly parent: string | null;
  readonly id: string;
  readonly name: string;
  readonly description: string;
}

const SYSTEM = { guid: guidFor('classification system'), name: 'Building Parts', version: '2.0' };

const seed: Readonly<Record<string, readonly string[]>> = {
  Structure: ['Wall', 'Slab', 'Column', 'Beam', 'Roof', 'Stair'],
  Fittings: ['Door', 'Window', 'Railing'],
  Furnishing: ['Object', 'Lamp'],
  Space: ['Zone'],
};

const itemGuid = (name: string): string => guidFor(`classification ${name}`);

const items = perProject((): readonly Item[] =>
  Object.entries(seed).flatMap(([group, names], index) => {
    const common = { system: SYSTEM.guid, description: '' };
    const parent = itemGuid(group);
    return [
      { ...common, guid: parent, parent: null, id: `${index + 1}`, name: group },
      ...names.map((name, itemIndex) => ({
        ...common,
        guid: itemGuid(name),
        parent,
        id: `${index + 1}.${itemIndex + 1}`,
        name,
      })),
    ];
  }),
);

function itemOf(project: Project, id: unknown): Item {
  const guid = guidOf(id);
  const found = items.of(project).find((item) => item.guid === guid);
  if (!found) throw new Refusal(REFUSED, 'There is no such classification');
  return found;
}

function checkSystem(id: unknown): void {
  if (guidOf(id) !== SYSTEM.guid) throw new Refusal(REFUSED, 'There is no such classification system');
}

/**
 * Returns the GUID of an element's classification. Elements are classified by their type until a client sets
 * something else.
 */
function classOf(project: Project, { type, kept }: Element): string {
  const chosen = kept?.classifications?.[SYSTEM.guid];
  if (chosen !== undefined) return textOf(chosen);
  return items.of(project).find(({ name, guid }) => guid === itemGuid(type) && name)?.guid ?? NULL_GUID;
}

const tree = (all: readonly Item[], parent: string | null): readonly Fields[] =>
  all
    .filter((item) => item.parent === parent)
    .map(({ guid, id, name, description }) => ({
      classificationItem: {
        classificationItemId: { guid },
        id,
        name,
        description,
        children: tree(all, guid),
      },
    }));

interface Category {
  readonly type: string;
  readonly name: string;
  readonly values: readonly string[];
  readonly first: (element: Element) => string;
}

const categories: readonly Category[] = [
  {
    type: 'StructuralFunction',
    name: 'Structural Function',
    values: ['Load-Bearing Element', 'Non-Load-Bearing Element', 'Undefined'],
    first: ({ type }) => (type === 'Wall' || type === 'Slab' ? 'Load-Bearing Element' : 'Undefined'),
  },
  {
    type: 'Position',
    name: 'Position',
    values: ['Exterior', 'Interior', 'Undefined'],
    first: ({ details }) => (details.referenceLineLocation === 'Outside' ? 'Exterior' : 'Undefined'),
  },
];

const valueGuid = (type: string, value: string): string => guidFor(`category ${type} ${value}`);

/** Commands for classifications and element categories. */
export const classificationCommands: Commands = {
  GetClassificationSystems: () => ({
    classificationSystems: [
      { classificationSystemId: { guid: SYSTEM.guid }, name: SYSTEM.name, version: SYSTEM.version },
    ],
  }),
  GetClassificationsOfElements: (archicad, { elements, classificationSystemIds }) => ({
    elementClassifications: each(elements, (entry) => {
      const element = elementOf(archicad, entry);
      return {
        classificationIds: each(classificationSystemIds, (system) => {
          checkSystem(system);
          return {
            classificationId: {
              classificationSystemId: { guid: SYSTEM.guid },
              classificationItemId: { guid: classOf(archicad.project, element) },
            },
          };
        }),
      };
    }),
  }),
  SetClassificationsOfElements: (archicad, { elementClassifications }) =>
    carryOut(elementClassifications, ({ elementId, classificationId }) => {
      const { classificationSystemId, classificationItemId } = recordOf(classificationId);
      checkSystem(classificationSystemId);
      const item =
        classificationItemId === undefined ? NULL_GUID : itemOf(archicad.project, classificationItemId).guid;
      keep(archicad, changeable(archicad, { elementId }), 'classifications', { [SYSTEM.guid]: item });
    }),
  CreateClassificationItems: ({ project }, { newClassificationItems }) =>
    carryOut(newClassificationItems, (entry) => {
      checkSystem(entry.classificationSystemId);
      const { id, name, description } = recordOf(entry.classificationItemDetails);
      const parentId = entry.parentClassificationItemId;
      const parent = parentId === undefined ? null : itemOf(project, parentId).guid;
      const code = requiredText(id, 'id');
      if (items.of(project).some((item) => item.id === code && item.parent === parent)) {
        throw new Refusal(REFUSED, `There is a classification “${code}” already`);
      }
      const made = { guid: newGuid(), system: SYSTEM.guid, parent, id: code, name: textOf(name) };
      items.set(project, [...items.of(project), { ...made, description: textOf(description) }]);
    }),
  UpdateClassificationItems: ({ project }, { classificationItems }) =>
    carryOut(classificationItems, ({ classificationItemId, id, name, description }) => {
      const old = itemOf(project, classificationItemId);
      const changed = {
        ...old,
        id: textOf(id, old.id),
        name: textOf(name, old.name),
        description: textOf(description, old.description),
      };
      items.set(
        project,
        items.of(project).map((item) => (item === old ? changed : item)),
      );
    }),
  DeleteClassificationItems: ({ project }, { classificationItemIds }) =>
    carryOut(classificationItemIds, ({ classificationItemId }) => {
      const deleted = new Set([itemOf(project, classificationItemId).guid]);
      for (const { guid, parent } of items.of(project)) if (parent && deleted.has(parent)) deleted.add(guid);
      items.set(
        project,
        items.of(project).filter(({ guid }) => !deleted.has(guid)),
      );
    }),

  GetElementCategories: () => ({
    categories: categories.map(({ type, name, values }) => ({
      categoryId: { guid: guidFor(`category ${type}`) },
      type,
      name,
      values: values.map((value) => ({
        categoryValueId: { guid: valueGuid(type, value) },
        guid: valueGuid(type, value),
        name: value,
        isVisibleOnUI: true,
      })),
    })),
  }),
  GetCategoryValuesOfElements: (archicad, { elements }) => ({
    categoryValuesOfElements: each(elements, (entry) => {
      const element = elementOf(archicad, entry);
      return { categoryValues: categories.map((category) => categoryValue(element, category)) };
    }),
  }),
  SetCategoryValuesOfElements: (archicad, { elementCategoryValues }) =>
    carryOut(elementCategoryValues, ({ elementId, type, categoryValueId }) => {
      const category = categories.find((listed) => listed.type === type);
      const guid = guidOf(categoryValueId);
      const value = category?.values.find((name) => valueGuid(category.type, name) === guid);
      if (!category || !value) throw new Refusal(REFUSED, 'There is no such category value');
      keep(archicad, changeable(archicad, { elementId }), 'categories', { [category.type]: value });
    }),
};

function categoryValue(element: Element, { type, first }: Category): Fields {
  const name = textOf(element.kept?.categories?.[type], first(element));
  return { type, categoryValueId: { guid: valueGuid(type, name) }, name };
}

export const officialClassificationReads: Commands = {
  GetAllClassificationsInSystem: ({ project }: Archicad, { classificationSystemId }) => {
    checkSystem(classificationSystemId);
    return { classificationItems: tree(items.of(project), null) };
  },
};
