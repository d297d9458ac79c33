import { isRecord } from '../../isRecord';

/*
 * Archicad, its add-on, scripts and people spell the same GUID each in their own case. Inside Dolva all of them are
 * upper case, made so where they come in, and are compared as they are.
 */

/** Archicad's "no element" and "no attribute". */
export const NULL_GUID = '00000000-0000-0000-0000-000000000000';

const GUID = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/gi;

const isGuid = (text: string): boolean => text.length === 36 && text.search(GUID) === 0;

/**
 * Returns the GUID in a reference to an element or an attribute, or the GUID itself, which some commands give in place
 * of a reference. Null without one.
 */
export function guidOf(reference: unknown): string | null {
  if (typeof reference === 'string') return isGuid(reference) ? reference.toUpperCase() : null;
  if (!isRecord(reference)) return null;
  const { guid, elementId, attributeId } = reference;
  return typeof guid === 'string' && guid !== '' ? guid : (guidOf(elementId) ?? guidOf(attributeId));
}

/** Like `guidOf`, but null also for Archicad's "no element" and "no attribute". */
export function namedGuidOf(reference: unknown): string | null {
  const guid = guidOf(reference);
  return guid === NULL_GUID ? null : guid;
}

/** Also of one within an id, as the index has them: "layer:…". */
export const upperGuids = (id: string): string => id.replace(GUID, (guid) => guid.toUpperCase());

/**
 * For JSON in which these fields name something. All others may hold what somebody wrote, and stay as they are. Only
 * GUIDs that differ are touched, since a text can name millions.
 */
const inFields = (...names: readonly string[]) => {
  const lower = new RegExp(`"(?:${names.join('|')})"\\s*:\\s*"(?=[^"]*[a-f])[\\dA-Fa-f-]{36}"`, 'g');
  return (json: string): string =>
    json.replace(lower, (field) => field.slice(0, -37) + field.slice(-37).toUpperCase());
};

/** Of what Archicad answers, where a reference is a record. */
export const upperAnswer = inFields('guid');

/** Of a plan or a view that was kept, maybe by an older version, or lies ready on the web. */
export const upperPlan = inFields(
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
