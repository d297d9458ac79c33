import type { RhinoObject } from '../../../../../shared/cad/rhino/document';
import { foldedText } from '../../../../../shared/foldedText';
import { commonValue } from '../../sidebar/kit/values';

export interface UserTextRow {
  readonly key: string;
  /** Null if the objects have different texts or some have none. */
  readonly value: string | null;
}

/**
 * Returns the keys of all objects, filtered by the search text in key or value. `newKey` is always included, even
 * if no object has it yet.
 */
export function userTextRows(
  objects: readonly Pick<RhinoObject, 'user_text'>[],
  search: string,
  newKey: string | null = null,
): readonly UserTextRow[] {
  const wanted = foldedText(search.trim());
  const keys = new Set(objects.flatMap((object) => Object.keys(object.user_text)));
  const rows = [...keys]
    .map((key) => ({ key, value: commonValue(objects, ({ user_text }) => user_text[key] ?? null) }))
    .filter((row) => [row.key, row.value ?? ''].some((text) => foldedText(text).includes(wanted)));
  if (newKey !== null && !keys.has(newKey)) rows.push({ key: newKey, value: '' });
  return rows.sort((one, other) => (one.key < other.key ? -1 : 1));
}
