import type { RevitPlaceableType, RevitTypeRecord } from '../editorTypes';

const SHAPES: Readonly<Record<string, RevitPlaceableType['shape']>> = {
  rect: 'rect',
  rectangular: 'rect',
  round: 'round',
  oval: 'oval',
};

/**
 * Whether a tool for these categories can place the type. For classes such as "class:TextNoteType", every
 * category is accepted, because the class doesn't determine it.
 */
export const isTypeOffered = (builtin: string | null | undefined, categories: readonly string[]): boolean =>
  !builtin ||
  categories.length === 0 ||
  categories.includes(builtin) ||
  categories.some((key) => key.startsWith('class:'));

/** Converts a type as listed by Revit. */
export function revitPlaceableType(record: RevitTypeRecord): RevitPlaceableType {
  const { id, name, family, category, dims = null, shape, placement = null, is_default } = record;
  return {
    id,
    name,
    family,
    dims,
    placement,
    category: category?.builtin ?? null,
    categoryName: category?.name ?? null,
    shape: SHAPES[shape?.toLowerCase() ?? ''] ?? null,
    isDefault: is_default === true,
  };
}
