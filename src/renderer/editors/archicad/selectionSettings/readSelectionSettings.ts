import { categoriesIn, categoryValuesIn } from '../../../../shared/cad/archicad/answers/categories';
import {
  type ClassificationSystem,
  classificationSystemsIn,
  elementClassificationsIn,
} from '../../../../shared/cad/archicad/answers/classifications';
import { type PropertyDefinition, propertiesIn } from '../../../../shared/cad/archicad/answers/properties';
import { isRecord } from '../../../../shared/isRecord';
import { recordsInPlace } from '../../../../shared/read';
import { batches, commonValue, elementRefs, readArchicad } from '../archicadReads';
import type { FieldOption } from '../editorTypes';
import { readClassifications, readClassificationTree, UNCLASSIFIED } from '../elementReads/classifications';
import { propertyValueIn, readPropertyValues } from '../elementReads/properties';
import { type GdlParameter, gdlParametersIn } from './gdlParameters';

type Fields = Readonly<Record<string, unknown>>;

/** Maximum number of properties read in one request. */
const MAX_PROPERTIES = 200;
/** Maximum number of selected elements for which library part parameters are read. */
const MAX_ELEMENTS_WITH_PARAMETERS = 50;

/** Settings of the selected elements. A value is null if the elements differ. */
export interface SelectionSettingsData {
  readonly details: ReadonlyMap<string, Fields>;
  /** Properties that are available for every element. */
  readonly properties: readonly (PropertyDefinition & { readonly value: string | null })[];
  readonly systems: readonly (ClassificationSystem & {
    readonly options: readonly FieldOption[];
    readonly value: string | null;
  })[];
  readonly categories: readonly ElementCategory[];
  /** Null if the elements have no parameters, or too many elements are selected. */
  readonly parameters: readonly GdlParameter[] | null;
  /** Whether Archicad failed to respond to one of the main requests. */
  readonly isUnread: boolean;
}

export interface ElementCategory {
  readonly type: string;
  readonly name: string;
  readonly options: readonly FieldOption[];
  readonly value: string | null;
}

/**
 * Reads everything that the dialog shows and the plan doesn't contain. Settings that can't be read are
 * omitted.
 */
export async function readSelectionSettings(
  src: string,
  ids: readonly string[],
  hasParameters: boolean,
): Promise<SelectionSettingsData> {
  const elements = elementRefs(ids);
  const readsParameters = hasParameters && ids.length <= MAX_ELEMENTS_WITH_PARAMETERS;
  const [details, properties, systems, categories, chosen, parameters] = await Promise.all([
    readArchicad(src, 'GetDetailsOfElements', { elements }),
    readArchicad(src, 'GetAllProperties', { propertyTypes: ['Custom'] }),
    readArchicad(src, 'GetClassificationSystems'),
    readArchicad(src, 'GetElementCategories'),
    readArchicad(src, 'GetCategoryValuesOfElements', { elements }),
    readsParameters ? readArchicad(src, 'GetGDLParametersOfElements', { elements }) : null,
  ]);
  return {
    details: detailsIn(details, ids),
    properties: await readProperties(src, ids, propertiesIn(properties ?? {})),
    systems: await readSystems(src, ids, classificationSystemsIn(systems ?? {})),
    categories: readCategories(categories, chosen, ids.length),
    parameters: gdlParametersIn(parameters, ids.length),
    isUnread: [details, properties, systems].includes(null),
  };
}

function detailsIn(answer: Fields | null, ids: readonly string[]): ReadonlyMap<string, Fields> {
  const entries = recordsInPlace(answer?.detailsOfElements);
  return new Map(
    ids.flatMap((id, at) => {
      const entry = entries[at];
      return !entry || entry.error ? [] : [[id, isRecord(entry.details) ? entry.details : {}]];
    }),
  );
}

async function readProperties(
  src: string,
  ids: readonly string[],
  all: readonly PropertyDefinition[],
): Promise<SelectionSettingsData['properties']> {
  const found: SelectionSettingsData['properties'][number][] = [];
  for (const batch of batches(all, MAX_PROPERTIES)) {
    const guids = batch.map(({ guid }) => guid);
    const entries = recordsInPlace((await readPropertyValues(src, ids, guids))?.propertyValuesForElements);
    if (entries.length !== ids.length) continue;
    const ofElements = entries.map((entry) =>
      entry && !entry.error ? recordsInPlace(entry?.propertyValues).map(propertyValueIn) : [],
    );
    for (const [at, property] of batch.entries()) {
      const values = ofElements.map((each) => each[at]);
      if (!values.includes(undefined)) found.push({ ...property, value: commonValue(values) });
    }
  }
  return found.sort((a, b) => a.group.localeCompare(b.group) || a.name.localeCompare(b.name));
}

async function readSystems(
  src: string,
  ids: readonly string[],
  systems: readonly ClassificationSystem[],
): Promise<SelectionSettingsData['systems']> {
  if (systems.length === 0) return [];
  const guids = systems.map(({ guid }) => guid);
  const entries = recordsInPlace((await readClassifications(src, ids, guids))?.elementClassifications);
  const ofElements = entries.map(
    (entry) =>
      new Map(
        elementClassificationsIn(entry ?? {}).map((each, at) => [
          each?.system ?? guids[at],
          each ? (each.item ?? '') : undefined,
        ]),
      ),
  );
  const rows: SelectionSettingsData['systems'][number][] = [];
  for (const system of systems) {
    rows.push({
      ...system,
      options: (await readClassificationTree(src, system.guid)) ?? [UNCLASSIFIED],
      value:
        entries.length === ids.length ? commonValue(ofElements.map((items) => items.get(system.guid))) : null,
    });
  }
  return rows;
}

function readCategories(
  answer: Fields | null,
  chosen: Fields | null,
  elements: number,
): readonly ElementCategory[] {
  const ofElements = recordsInPlace(chosen?.categoryValuesOfElements).map(
    (entry) => new Map(categoryValuesIn(entry ?? {}).map(({ type, guid }) => [type, guid])),
  );
  return categoriesIn(answer ?? {}).flatMap(({ type, name, values }) => {
    const options = values.flatMap((value) =>
      value.isVisible ? { value: value.guid, label: value.name } : [],
    );
    // Renovation filters are categories of the project, not of its elements.
    if (type === 'RenovationFilter' || options.length === 0) return [];
    const value = ofElements.length === elements ? commonValue(ofElements.map((of) => of.get(type))) : null;
    return { type, name: name || type, options, value };
  });
}
