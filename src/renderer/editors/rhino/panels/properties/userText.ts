import type { RhinoObject } from '../../../../../shared/cad/rhino/document';
import { commonValue } from '../../sidebar/kit/values';

export interface UserTextRow {
  readonly key: string;
  /** Null where the objects differ, or some lack it. */
  readonly value: string | null;
}

/** All keys of the objects whose key or text holds what is searched for. */
export function userTextRows(
  objects: readonly Pick<RhinoObject, 'user_text'>[],
  search: string,
): readonly UserTextRow[] {
  const wanted = search.trim().toLowerCase();
  const keys = new Set(objects.flatMap((object) => Object.keys(object.user_text)));
  return [...keys]
    .sort()
    .map((key) => ({ key, value: commonValue(objects, ({ user_text }) => user_text[key] ?? null) }))
    .filter((row) => [row.key, row.value ?? ''].some((text) => text.toLowerCase().includes(wanted)));
}
