import { isRecord } from '../../../isRecord';
import { filledOr, recordsOf, textOr } from '../../../read';
import { namedGuidOf } from '../guids';

type Fields = Readonly<Record<string, unknown>>;

export interface PropertyDefinition {
  readonly guid: string;
  readonly name: string;
  readonly group: string;
  readonly description: string;
  /** Custom properties belong to the project, static ones to an element type. */
  readonly source: 'Custom' | 'DynamicBuiltIn' | 'StaticBuiltIn';
  /** Archicad's name for the type of the values, such as "String". */
  readonly type: string;
  readonly collection: string;
  readonly measure: string;
  /** Whether users can change the values. */
  readonly isEditable: boolean;
  /** Whether Archicad computes the values from an expression. */
  readonly isExpression: boolean;
  /**
   * Display names of the choices, keyed by their language-independent names. Null if the property takes any
   * value.
   */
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
