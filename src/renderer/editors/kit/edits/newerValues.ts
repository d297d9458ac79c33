import { isRecord } from '../../../../shared/isRecord';
import { without } from '../ids';

type Ids = readonly string[];
type Fields = Readonly<Record<string, unknown>>;

/** Values that an edit sets: the same fields for all its elements. */
export interface SetValues {
  readonly ids: Ids;
  readonly fields: Fields;
}

/**
 * Returns what an older edit still has to set after a newer one has been done, or the same object if they have
 * nothing in common. The result has two entries if only some elements have new values.
 */
export function withoutNewerValues(older: SetValues, newer: SetValues): readonly SetValues[] {
  const others = without(older.ids, newer.ids);
  const left = fieldsWithout(older.fields, newer.fields);
  if (others.length === older.ids.length || left === older.fields) return [older];
  const common = without(older.ids, others);
  return [
    { ids: others, fields: older.fields },
    { ids: common, fields: left },
  ].filter(({ ids, fields }) => ids.length > 0 && Object.keys(fields).length > 0);
}

/** Also compares the fields of nested records. Returns the same object if nothing is left out. */
function fieldsWithout(fields: Fields, removed: Fields): Fields {
  let isSame = true;
  const left = Object.entries(fields).flatMap(([name, value]) => {
    if (!(name in removed)) return [[name, value] as const];
    const other = removed[name];
    const nested = isRecord(value) && isRecord(other) ? fieldsWithout(value, other) : {};
    if (nested !== value) isSame = false;
    return isRecord(nested) && Object.keys(nested).length > 0 ? [[name, nested] as const] : [];
  });
  return isSame ? fields : Object.fromEntries(left);
}
