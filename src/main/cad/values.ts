import { isRecord } from '../../shared/isRecord';

/*
 * What CAD programs answer holds what their version and Dolva's plug-in in them happen to know, so each value is
 * read on its own.
 */

type Fields = Readonly<Record<string, unknown>>;

export const textOr = <Otherwise>(value: unknown, otherwise: Otherwise): string | Otherwise =>
  typeof value === 'string' ? value : otherwise;

export const numberOr = <Otherwise>(value: unknown, otherwise: Otherwise): number | Otherwise =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

/** The records of a list that an answer may lack, or fill with something else. */
export const recordsOf = (value: unknown): readonly Fields[] =>
  Array.isArray(value) ? value.filter(isRecord) : [];
