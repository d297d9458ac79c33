import { isRecord } from '../../../shared/isRecord';

/** Reads a stored record of texts, and leaves out all other values. */
export function readTextsByKey(stored: unknown): Readonly<Record<string, string>> {
  if (!isRecord(stored)) return {};
  return Object.fromEntries(
    Object.entries(stored).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  );
}
