import { isRecord } from '../../shared/isRecord';
import type { Fields } from './program';

export const recordOf = (value: unknown): Fields => (isRecord(value) ? value : {});

export const recordsOf = (value: unknown): readonly Fields[] =>
  Array.isArray(value) ? value.map(recordOf) : [];

export const numberOf = (value: unknown, otherwise = 0): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

export const textOf = (value: unknown, otherwise = ''): string =>
  typeof value === 'string' ? value : otherwise;
