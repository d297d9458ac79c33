import type { InfoField } from '../editorTypes';
import { wallFields } from './wall';

/** What can be set of placed elements, by their type. Each type has a list of its own, and a line here. */
const INFO_FIELDS: Readonly<Record<string, readonly InfoField[]>> = {
  Wall: wallFields,
};

export const infoFieldsOf = (elementType: string): readonly InfoField[] => INFO_FIELDS[elementType] ?? [];
