import { filledOr, recordsOf, textOr } from '../../../read';
import { namedGuidOf } from '../guids';

type Fields = Readonly<Record<string, unknown>>;

interface Value {
  readonly guid: string;
  readonly name: string;
}

export interface ElementCategory {
  readonly guid: string;
  /** Archicad's internal name, such as "StructuralFunction". */
  readonly type: string;
  /** Name in the language of Archicad, which may be empty. */
  readonly name: string;
  readonly values: readonly (Value & { readonly isVisible: boolean })[];
}

/** Reads the categories in a response to "GetElementCategories". */
export function categoriesIn(response: Fields): readonly ElementCategory[] {
  return recordsOf(response.categories).flatMap((entry) => {
    const guid = namedGuidOf(entry.categoryId);
    const type = textOr(entry.type, '');
    if (guid === null || type === '') return [];
    const values = recordsOf(entry.values).flatMap((value) => {
      const read = valueIn(value);
      return read ? { ...read, isVisible: value.isVisibleOnUI !== false } : [];
    });
    return { guid, type, name: textOr(entry.name, ''), values };
  });
}

export interface CategoryValue extends Value {
  readonly type: string;
}

/** Reads an element's entry in a response to "GetCategoryValuesOfElements". */
export function categoryValuesIn({ categoryValues }: Fields): readonly CategoryValue[] {
  return recordsOf(categoryValues).flatMap((entry) => {
    const type = textOr(entry.type, '');
    const value = valueIn(entry);
    return type !== '' && value ? { type, ...value } : [];
  });
}

function valueIn({ categoryValueId, name }: Fields): Value | null {
  const guid = namedGuidOf(categoryValueId);
  return guid === null ? null : { guid, name: filledOr(name, guid) };
}
