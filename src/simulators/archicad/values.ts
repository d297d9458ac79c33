import { createHash, randomUUID } from 'node:crypto';
import { isRecord } from '../../shared/isRecord';
import type { Fields } from '../frame/program';
import { numberOf, recordOf, recordsOf } from '../frame/values';
import type { EdgeArc } from '../geometry/curves';
import type { Point, Ring } from '../geometry/points';

/** Parameters or results in the JSON interface. Each command reads the fields that it needs. */
export type { Fields } from '../frame/program';
export { itemsOf, numberOf, recordOf, recordsOf, textOf } from '../frame/values';

export const NULL_GUID = '00000000-0000-0000-0000-000000000000';

/**
 * Returns a GUID derived from a text. The same text always gives the same GUID, so that tests, notes and
 * files can refer to an element.
 */
export function guidFor(words: string): string {
  const digits = createHash('sha1').update(words).digest('hex');
  const version = `4${digits.slice(13, 16)}`;
  const variant = `a${digits.slice(17, 20)}`;
  return [digits.slice(0, 8), digits.slice(8, 12), version, variant, digits.slice(20, 32)]
    .join('-')
    .toUpperCase();
}

export const newGuid = (): string => randomUUID().toUpperCase();

/** Serialises a response as the add-on does, which writes GUIDs in lower case. */
export const inLowerCase = (answer: Fields): string =>
  JSON.stringify(answer).replace(/"guid":"[^"]*"/g, (field) => field.toLowerCase());

export function pointOf(value: unknown): Point | null {
  const { x, y } = recordOf(value);
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : null;
}

export const ringOf = (value: unknown): Ring => recordsOf(value).flatMap((entry) => pointOf(entry) ?? []);

export const arcsOf = (value: unknown): readonly EdgeArc[] =>
  recordsOf(value).map(({ begIndex, endIndex, arcAngle }) => ({
    begIndex: numberOf(begIndex),
    endIndex: numberOf(endIndex),
    arcAngle: numberOf(arcAngle),
  }));

/**
 * Returns the GUID in `{ guid }`, also if it is nested in a field such as `elementId`. Returns null if there
 * is none.
 */
export function guidOf(value: unknown): string | null {
  const record = recordOf(value);
  const { guid } = record;
  if (typeof guid === 'string') return guid.toUpperCase() === NULL_GUID ? null : guid.toUpperCase();
  const inner = Object.entries(record).find(([key]) => key.endsWith('Id'))?.[1];
  return isRecord(inner) ? guidOf(inner) : null;
}

export const reference = (guid: string) => ({ elementId: { guid } });
