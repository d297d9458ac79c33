import type { PropertyDefinition } from '../../../shared/cad/archicad/answers/properties';
import { isRecord } from '../../../shared/isRecord';
import { fieldsOf, filledOr, itemsOf, textOr } from '../../../shared/read';
import type { IndexPropKey } from '../../modelIndex/batch';
import { elementsOf } from '../bridge';
import { type ArchicadCommandSession, byElement, type Fields } from './ArchicadCommandSession';
import { plainNumber, type ValueCell } from './values';

/**
 * Values of the properties that an element has, keyed by the property's GUID. Null if the property has no
 * value.
 */
export type PropertyValues = ReadonlyMap<string, ValueCell | null>;

const PROPERTIES_AT_ONCE = 150;
const SAMPLES = 30;

const UNITS: Readonly<Record<string, string>> = { Length: 'm', Area: 'm2', Volume: 'm3', Angle: 'rad' };

export function propertyKey(property: PropertyDefinition): IndexPropKey {
  const { guid, name, group, source, type, collection, measure, isExpression } = property;
  const isText = ['List', 'MultipleChoiceEnumeration', 'SingleChoiceEnumeration'].includes(collection);
  const isNumbered = collection !== 'List' && collection !== 'MultipleChoiceEnumeration';
  return {
    key: guid,
    name,
    group: group || null,
    unit: isNumbered ? (UNITS[measure] ?? null) : null,
    storage:
      isText || type === 'String' || type === 'Guid'
        ? 'string'
        : type === 'Integer' || type === 'Boolean'
          ? 'integer'
          : 'double',
    project: source === 'Custom',
    extra: {
      source,
      ...(isExpression && { expression: true }),
      ...(collection !== 'Single' && { collection }),
    },
  };
}

export async function readPropertyValues(
  io: ArchicadCommandSession,
  ids: readonly string[],
  definitions: readonly PropertyDefinition[],
): Promise<ReadonlyMap<string, PropertyValues>> {
  const values = new Map(ids.map((id) => [id, new Map<string, ValueCell | null>()]));
  if (ids.length === 0) return values;
  const elements = elementsOf(ids);
  for (let start = 0; start < definitions.length; start += PROPERTIES_AT_ONCE) {
    const slice = definitions.slice(start, start + PROPERTIES_AT_ONCE);
    const properties = slice.map(({ guid }) => ({ propertyId: { guid } }));
    const command = 'GetPropertyValuesOfElements';
    const own = await io.tryOfficial(command, { elements, properties });
    const answer = own ?? (await io.tryTapir(command, { elements, properties, includeAvailability: true }));
    const read = own ? officialCell : addOnCell;
    byElement(ids, answer, ({ propertyValues }, id) => {
      const entries = itemsOf(propertyValues);
      slice.forEach((definition, index) => {
        const entry = entries[index];
        const cell = isRecord(entry) && !entry.error ? read(entry, definition) : undefined;
        if (cell !== undefined) values.get(id)?.set(definition.guid, cell);
      });
      return null;
    });
  }
  return values;
}

/** Returns undefined if the element can't have the property. */
type CellReader = (entry: Fields, definition: PropertyDefinition) => ValueCell | null | undefined;

const officialCell: CellReader = ({ propertyValue }, definition) =>
  propertyValueCell(propertyValue, definition);

const addOnCell: CellReader = ({ isAvailable, propertyValue }, { type, measure }) => {
  if (isAvailable === false) return undefined;
  const text = textOr(fieldsOf(propertyValue).value, '').trim();
  if (text === '') return null;
  // The text of a property with a measure is in the project's units, which only Archicad knows.
  const isPlain = isNumberType(type) && ['', 'Undefined', 'Default'].includes(measure);
  return { num: isPlain ? plainNumber(text) : null, text };
};

const isNumberType = (type: string): boolean => type === 'Integer' || type === 'Real';

/** Converts a value from a response to one of Archicad's own commands. */
export function propertyValueCell(
  propertyValue: unknown,
  { type: valueType, choices }: Pick<PropertyDefinition, 'type' | 'choices'>,
): ValueCell | null | undefined {
  const { status, type, value } = fieldsOf(propertyValue);
  if (!isRecord(propertyValue) || status === 'notAvailable') return undefined;
  if (status !== 'normal') return null;
  const kind = textOr(type, '');
  if (kind === 'string') return textCell(value);
  if (kind === 'boolean') return typeof value === 'boolean' ? booleanCell(value) : null;
  if (kind === 'singleEnum') {
    const text = chosenText(value, choices);
    if (text === null) return null;
    return { num: isNumberType(valueType) ? plainNumber(text) : null, text };
  }
  if (kind === 'multiEnum') {
    return textCell(
      itemsOf(value)
        .flatMap((choice) => chosenText(choice, choices) ?? [])
        .join('; '),
    );
  }
  if (kind.endsWith('List')) return textCell(itemsOf(value).map(listedText).join('; '));
  return typeof value === 'number' && Number.isFinite(value) ? { num: value, text: null } : null;
}

const textCell = (value: unknown): ValueCell | null => {
  const text = filledOr(value, null);
  return text === null ? null : { num: null, text };
};

export const booleanCell = (value: boolean): ValueCell => ({
  num: value ? 1 : 0,
  text: value ? 'Yes' : 'No',
});

const listedText = (item: unknown): string =>
  typeof item === 'boolean' ? (item ? 'Yes' : 'No') : String(item ?? '');

function chosenText(choice: unknown, choices: PropertyDefinition['choices']): string | null {
  const entry = fieldsOf(choice);
  const { displayValue, nonLocalizedValue } = isRecord(entry.enumValue) ? entry.enumValue : entry;
  const shown = filledOr(displayValue, null);
  const constant = filledOr(nonLocalizedValue, null);
  return shown ?? (constant === null ? null : (choices?.get(constant) ?? constant));
}

/**
 * Determines which properties the elements of a type have, based on a few of them: most of Archicad's
 * hundreds of properties belong to a single type. Types that are already in `learned` are skipped.
 */
export async function samplePropertyAvailability(
  io: ArchicadCommandSession,
  idsByType: ReadonlyMap<string, readonly string[]>,
  perType: readonly PropertyDefinition[],
  learned: Map<string, ReadonlySet<string>>,
): Promise<void> {
  for (const [type, ids] of idsByType) {
    if (learned.has(type)) continue;
    const samples = await readPropertyValues(io, spread(ids), perType);
    learned.set(type, new Set([...samples.values()].flatMap((values) => [...values.keys()])));
  }
}

function spread(ids: readonly string[]): readonly string[] {
  if (ids.length <= SAMPLES) return ids;
  return Array.from({ length: SAMPLES }, (_, k) => {
    const index = Math.round((k * (ids.length - 1)) / (SAMPLES - 1));
    return ids[index] ?? '';
  });
}
