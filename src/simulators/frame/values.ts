import { isRecord } from '../../shared/isRecord';
import type { Fields } from './program';

export const recordOf = (value: unknown): Fields => (isRecord(value) ? value : {});

export const itemsOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** Returns the items of an array as records. Items that aren't records are replaced by an empty one. */
export const recordsOf = (value: unknown): readonly Fields[] => itemsOf(value).map(recordOf);

export const numberOf = (value: unknown, otherwise = 0): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

export const textOf = (value: unknown, otherwise = ''): string =>
  typeof value === 'string' ? value : otherwise;

/** Returns the strings in an array, without its other items. */
export const textsOf = (value: unknown): readonly string[] =>
  itemsOf(value).filter((item) => typeof item === 'string');
