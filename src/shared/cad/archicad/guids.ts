import { isRecord } from '../../isRecord';

/*
 * Archicad, its add-on, scripts and users write GUIDs in different cases. Dolva converts them to upper case
 * where they come in, so that they can be compared as plain strings.
 */

/** GUID with which Archicad says "no element" or "no attribute". */
export const NULL_GUID = '00000000-0000-0000-0000-000000000000';

const GUID = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/gi;

const isGuid = (text: string): boolean => text.length === 36 && text.search(GUID) === 0;

/**
 * Returns the GUID in a reference to an element or an attribute, or null. Some commands return the GUID
 * itself instead of a reference.
 */
export function guidOf(reference: unknown): string | null {
  if (typeof reference === 'string') return isGuid(reference) ? reference.toUpperCase() : null;
  if (!isRecord(reference)) return null;
  const { guid, elementId, attributeId } = reference;
  return typeof guid === 'string' && guid !== '' ? guid : (guidOf(elementId) ?? guidOf(attributeId));
}

/** Like `guidOf`, but also returns null for Archicad's "no element" and "no attribute". */
export function namedGuidOf(reference: unknown): string | null {
  const guid = guidOf(reference);
  return guid === NULL_GUID ? null : guid;
}

/** Converts GUIDs to upper case, also inside longer ids such as "layer:…" in the model index. */
export const upperGuids = (id: string): string => id.replace(GUID, (guid) => guid.toUpperCase());

/** Removes all GUIDs from a text. */
export const withoutGuids = (text: string): string => text.replace(GUID, '');

/**
 * Returns a function that converts the GUIDs in the given fields of a JSON text to upper case. Other fields
 * may hold text that users wrote, and stay unchanged. GUIDs in upper case already aren't touched, because a
 * text can contain millions.
 */
const inFields = (...names: readonly string[]) => {
  const lower = new RegExp(`"(?:${names.join('|')})"\\s*:\\s*"(?=[^"]*[a-f])[\\dA-Fa-f-]{36}"`, 'g');
  return (json: string): string =>
    json.replace(lower, (field) => field.slice(0, -37) + field.slice(-37).toUpperCase());
};

/** Converts the GUIDs in Archicad's responses, where each reference is a record with a `guid`. */
export const withUpperCaseGuids = inFields('guid');

/** Converts the GUIDs in a plan that was published on the web. */
export const withUpperCasePlanGuids = inFields(
  'guid',
  'owner',
  'parent',
  'base',
  'material',
  'composite',
  'profile',
  'fill',
  'cutFill',
  'lineType',
  'lt',
  'category',
  'viewItem',
  'databaseId',
  'navigatorItemId',
);
