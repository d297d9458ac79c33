import { isRecord } from '../../../isRecord';
import { filledOr, recordsOf, textOr } from '../../../read';
import { namedGuidOf } from '../guids';

type Fields = Readonly<Record<string, unknown>>;

export interface PropertyDefinition {
  readonly guid: string;
  readonly name: string;
  readonly group: string;
  readonly description: string;
  /** Custom properties belong to the project, static ones to a type of elements. */
  readonly source: 'Custom' | 'DynamicBuiltIn' | 'StaticBuiltIn';
  /** Archicad's name for the type of its values, such as "String". */
  readonly type: string;
  readonly collection: string;
  readonly measure: string;
  /** Whether users can change its values. */
  readonly isEditable: boolean;
  /** Whether Archicad computes its values. */
  readonly isExpression: boolean;
  /** The names of its choices, keyed by the names that stay the same in all languages. Null for free values. */
  readonly choices: ReadonlyMap<string, string> | null;
}

/** Reads the properties in a response to "GetAllProperties". */
export function propertiesIn(response: Fields): readonly PropertyDefinition[] {
  return recordsOf(response.properties).flatMap((entry) => {
    const guid = namedGuidOf(entry.propertyId);
    if (guid === null) return [];
    const { propertyType } = entry;
    const isExpression = entry.isExpressionBased === true;
    return {
      guid,
      name: filledOr(entry.propertyName, guid),
      group: textOr(entry.propertyGroupName, ''),
      description: textOr(entry.propertyDescription, ''),
      source: propertyType === 'Custom' || propertyType === 'DynamicBuiltIn' ? propertyType : 'StaticBuiltIn',
      type: textOr(entry.propertyValueType, ''),
      collection: filledOr(entry.propertyCollectionType, 'Single'),
      measure: textOr(entry.propertyMeasureType, ''),
      isEditable: entry.propertyIsEditable !== false && !isExpression,
      isExpression,
      choices: choicesIn(entry.possibleEnumValues),
    };
  });
}

function choicesIn(list: unknown): PropertyDefinition['choices'] {
  const choices = new Map<string, string>();
  for (const entry of recordsOf(list)) {
    const { displayValue, nonLocalizedValue } = isRecord(entry.enumValue) ? entry.enumValue : entry;
    const constant = filledOr(nonLocalizedValue, null);
    const name = filledOr(displayValue, constant);
    if (name !== null) choices.set(constant ?? name, name);
  }
  return choices.size > 0 ? choices : null;
}
