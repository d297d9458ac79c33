import { courseLength } from '../../geometry/curves';
import { distance, signedArea } from '../../geometry/points';
import { type Archicad, REFUSED, Refusal } from '../Archicad';
import { type Element, type Project, perProject } from '../Project';
import { bodyOf } from '../shape/shapes';
import { wallBody } from '../shape/walls';
import {
  type Fields,
  guidFor,
  guidOf,
  newGuid,
  numberOf,
  recordOf,
  recordsOf,
  reference,
  textOf,
} from '../values';
import { type Commands, carryOut, changeable, each, elementOf, requiredText } from './command';
import { keep } from './settings';

interface Property {
  readonly guid: string;
  readonly name: string;
  readonly group: string;
  readonly description: string;
  readonly valueType: string;
  readonly isEditable: boolean;
  readonly choices?: readonly string[];
  /**
   * For properties of Archicad itself: the language-independent name, and a function that reads the value.
   */
  readonly builtIn?: {
    readonly name: string;
    readonly value: (project: Project, element: Element) => string | null;
  };
}

const custom = (group: string, name: string, valueType: string, choices?: readonly string[]): Property => ({
  guid: guidFor(`property ${name}`),
  name,
  group,
  description: '',
  valueType,
  isEditable: true,
  ...(choices && { choices }),
});

const builtIn = (
  name: string,
  label: string,
  value: (project: Project, element: Element) => string | null,
): Property => ({
  guid: guidFor(`property ${name}`),
  name: label,
  group: name.split('_')[0] ?? '',
  description: '',
  valueType: 'String',
  isEditable: false,
  builtIn: { name, value },
});

const attributeName = (project: Project, type: string, id: unknown): string | null =>
  project.attributes.get(type)?.find(({ guid }) => guid === guidOf(id))?.name ?? null;

const properties = perProject((): readonly Property[] => [
  custom('Building Physics', 'Fire Rating', 'String', ['F30', 'F60', 'F90']),
  custom('Building Physics', 'U-Value', 'Real'),
  custom('Planning', 'Prefabricated', 'Boolean'),
  custom('Planning', 'Remark', 'String'),
  builtIn('General_ElementID', 'Element ID', (_project, { id }) => id),
  builtIn('Construction_CompositeName', 'Composite Name', (project, { details }) =>
    attributeName(project, 'Composite', details.compositeId),
  ),
  builtIn('SurfaceAndMaterials_ComponentBuildingMaterialName', 'Building Material', (project, { details }) =>
    attributeName(project, 'BuildingMaterial', details.buildingMaterialId),
  ),
]);

const groups = perProject((project) => new Set(properties.of(project).map(({ group }) => group)));

function propertyOf(project: Project, id: unknown): Property {
  const guid = guidOf(id);
  const found = properties.of(project).find((property) => property.guid === guid);
  if (!found) throw new Refusal(REFUSED, 'There is no such property');
  return found;
}

/**
 * Returns the value of a property: null if it isn't available for the element, and undefined if it hasn't
 * been set.
 */
function valueIn(project: Project, element: Element, property: Property): unknown {
  return property.builtIn
    ? property.builtIn.value(project, element)
    : element.kept?.properties?.[property.guid];
}

const valueTypes: Readonly<Record<string, string>> = {
  Real: 'number',
  Integer: 'integer',
  Boolean: 'boolean',
};

function officialValue(project: Project, element: Element, id: unknown): Fields {
  const property = propertyOf(project, id);
  const value = valueIn(project, element, property);
  if (value === null) return { propertyValue: { status: 'notAvailable' } };
  if (value === undefined) return { propertyValue: { status: 'userUndefined' } };
  if (property.choices) {
    const chosen = { type: 'displayValue', displayValue: value };
    return { propertyValue: { type: 'singleEnum', status: 'normal', value: chosen } };
  }
  const type = valueTypes[property.valueType] ?? 'string';
  return { propertyValue: { type, status: 'normal', value } };
}

function writtenValue(project: Project, element: Element, id: unknown): Fields {
  const value = valueIn(project, element, propertyOf(project, id));
  if (value === null) return { isAvailable: false, propertyValue: { value: '' } };
  return { isAvailable: true, propertyValue: { value: value === undefined ? '' : String(value) } };
}

const valuesWith =
  (read: (project: Project, element: Element, id: unknown) => Fields) =>
  (archicad: Archicad, { elements, properties: requested }: Fields): Fields => ({
    propertyValuesForElements: each(elements, (entry) => {
      const element = elementOf(archicad, entry);
      const values = each(requested, ({ propertyId }) => read(archicad.project, element, propertyId));
      return { propertyValues: values };
    }),
  });

const listedAs = (property: Property): Fields => ({
  propertyId: { guid: property.guid },
  propertyType: property.builtIn ? 'StaticBuiltIn' : 'Custom',
  propertyGroupName: property.group,
  propertyName: property.name,
  propertyDescription: property.description,
  propertyCollectionType: property.choices ? 'SingleChoiceEnumeration' : 'Single',
  propertyValueType: property.valueType,
  propertyMeasureType: 'Default',
  propertyIsEditable: property.isEditable,
  isExpressionBased: false,
  ...(property.choices && {
    possibleEnumValues: property.choices.map((choice) => ({
      enumValue: { displayValue: choice, nonLocalizedValue: choice },
    })),
  }),
});

function measure(project: Project, element: Element): Fields {
  const body = bodyOf(project, element);
  if (!body) throw new Refusal(REFUSED, 'The element has no quantities');
  const area = body.holes.reduce(
    (sum, hole) => sum - Math.abs(signedArea(hole)),
    Math.abs(signedArea(body.outline)),
  );
  const wall = element.type === 'Wall' ? wallBody(element) : null;
  const perimeter = body.outline.reduce(
    (sum, at, index) => sum + distance(at, body.outline[(index + 1) % body.outline.length] ?? at),
    0,
  );
  const height = body.top - body.bottom;
  // The body of a roof is the space below its ridge.
  const volume = area * (element.type === 'Roof' ? numberOf(element.details.thickness, 0.2) : height);
  return {
    area,
    volume,
    height,
    perimeter,
    ...(wall && { length: courseLength(wall.course), skins: skinQuantities(project, element, volume) }),
  };
}

/** Returns the skins of an element's composite. The list is empty for elements made of a single material. */
function compositeSkins(project: Project, { details }: Element): readonly Fields[] {
  const composite = project.attributes
    .get('Composite')
    ?.find(({ guid }) => guid === guidOf(details.compositeId));
  return recordsOf(composite?.fields.compositeSkins).map((entry) => recordOf(entry.compositeSkin));
}

function skinQuantities(project: Project, element: Element, volume: number): readonly Fields[] {
  const skins = compositeSkins(project, element);
  const total = skins.reduce((sum, { thickness }) => sum + numberOf(thickness), 0);
  return skins.map(({ buildingMaterialId, thickness, isCore }) => ({
    buildingMaterialId,
    isCore,
    projectedArea: volume / total,
    volume: (volume * numberOf(thickness)) / total,
  }));
}

/** Commands for properties and for the quantities that Archicad computes. */
export const propertyCommands: Commands = {
  GetAllProperties: ({ project }, { propertyTypes }) => ({
    properties: properties
      .of(project)
      .map(listedAs)
      .filter(({ propertyType }) => !Array.isArray(propertyTypes) || propertyTypes.includes(propertyType)),
  }),
  GetPropertyValuesOfElements: valuesWith(writtenValue),
  SetPropertyValuesOfElements: (archicad, { elementPropertyValues }) =>
    carryOut(elementPropertyValues, ({ elementId, propertyId, propertyValue }) => {
      const element = changeable(archicad, { elementId });
      const property = propertyOf(archicad.project, propertyId);
      const { value: written } = recordOf(propertyValue);
      // A missing value is read and written as an empty string.
      const value = written === '' ? undefined : written;
      if (!property.isEditable) throw new Refusal(REFUSED, `“${property.name}” can’t be changed`);
      if (value !== undefined && property.choices && !property.choices.includes(textOf(value))) {
        throw new Refusal(REFUSED, `“${textOf(value)}” isn’t a choice of “${property.name}”`);
      }
      keep(archicad, element, 'properties', { [property.guid]: value });
    }),
  GetQuantitiesOfElements: (archicad, { elements }) => ({
    quantitiesOfElements: each(elements, (entry) => ({
      quantities: measure(archicad.project, elementOf(archicad, entry)),
    })),
  }),
  CreatePropertyGroups: ({ project }, { propertyGroups }) => ({
    propertyGroupIds: each(propertyGroups, ({ propertyGroup }) => {
      const name = requiredText(recordOf(propertyGroup).name, 'name');
      if (groups.of(project).has(name)) throw new Refusal(REFUSED, `There is a group “${name}” already`);
      groups.set(project, new Set([...groups.of(project), name]));
      return { propertyGroupId: { guid: guidFor(`property group ${name}`) } };
    }),
  }),
  DeletePropertyGroups: ({ project }, { propertyGroupIds }) =>
    carryOut(propertyGroupIds, ({ propertyGroupId }) => {
      const guid = guidOf(propertyGroupId);
      const group = [...groups.of(project)].find((name) => guidFor(`property group ${name}`) === guid);
      if (group === undefined) throw new Refusal(REFUSED, 'There is no such group');
      groups.set(project, new Set([...groups.of(project)].filter((name) => name !== group)));
      properties.set(
        project,
        properties.of(project).filter((property) => property.group !== group),
      );
    }),
  CreatePropertyDefinitions: ({ project }, { propertyDefinitions }) => ({
    propertyIds: each(propertyDefinitions, ({ propertyDefinition }) => {
      const { name, description, type, isEditable, group } = recordOf(propertyDefinition);
      const made = requiredText(name, 'name');
      const groupName = textOf(recordOf(group).name);
      if (!groups.of(project).has(groupName)) throw new Refusal(REFUSED, `There is no group “${groupName}”`);
      if (properties.of(project).some((other) => other.name === made && other.group === groupName)) {
        throw new Refusal(REFUSED, `There is a property “${made}” already`);
      }
      const guid = newGuid();
      const property = { guid, name: made, group: groupName, description: textOf(description) };
      const valueType = { number: 'Real', integer: 'Integer', boolean: 'Boolean' }[textOf(type)] ?? 'String';
      const all = [...properties.of(project), { ...property, valueType, isEditable: isEditable !== false }];
      properties.set(project, all);
      return { propertyId: { guid } };
    }),
  }),
  UpdatePropertyDefinitions: ({ project }, { propertyDefinitions }) =>
    carryOut(propertyDefinitions, ({ propertyId, name, description }) => {
      const old = propertyOf(project, propertyId);
      const changed = {
        ...old,
        name: textOf(name, old.name),
        description: textOf(description, old.description),
      };
      const all = properties.of(project).map((property) => (property === old ? changed : property));
      properties.set(project, all);
    }),
  DeletePropertyDefinitions: ({ project }, { propertyIds }) =>
    carryOut(propertyIds, ({ propertyId }) => {
      const old = propertyOf(project, propertyId);
      properties.set(
        project,
        properties.of(project).filter((property) => property !== old),
      );
    }),
};

/** Returns the materials of an element: one for each skin, or one for the whole element. */
function componentsOf(project: Project, element: Element): readonly (string | null)[] {
  const skins = compositeSkins(project, element);
  const materials = skins.length > 0 ? skins : [element.details];
  return materials.map(({ buildingMaterialId }) =>
    attributeName(project, 'BuildingMaterial', buildingMaterialId),
  );
}

export const officialPropertyReads: Commands = {
  GetPropertyIds: ({ project }, { properties: requested }) => ({
    properties: each(requested, ({ nonLocalizedName }) => {
      const found = properties.of(project).find((property) => property.builtIn?.name === nonLocalizedName);
      if (!found) throw new Refusal(REFUSED, 'There is no such property');
      return { propertyId: { guid: found.guid } };
    }),
  }),
  GetPropertyValuesOfElements: valuesWith(officialValue),
  GetComponentsOfElements: (archicad, { elements }) => ({
    componentsOfElements: each(elements, (entry) => {
      const element = elementOf(archicad, entry);
      return {
        elementComponents: componentsOf(archicad.project, element).map((_material, index) => ({
          ...reference(element.guid),
          elementComponentId: { guid: guidFor(`component ${element.guid} ${index}`) },
        })),
      };
    }),
  }),
  GetPropertyValuesOfElementComponents: (archicad, { elementComponents }) => ({
    propertyValuesForElementComponents: each(elementComponents, ({ elementId, elementComponentId }) => {
      const element = elementOf(archicad, { elementId });
      const componentGuid = guidOf(elementComponentId);
      const value = componentsOf(archicad.project, element).find(
        (_material, index) => guidFor(`component ${element.guid} ${index}`) === componentGuid,
      );
      return {
        propertyValues: [{ propertyValue: { type: 'string', status: 'normal', value: value ?? '' } }],
      };
    }),
  }),
};
