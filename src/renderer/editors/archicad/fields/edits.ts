import type { FieldValue, InfoField } from '../editorTypes';
import { emptyBatchSpec } from '../edits/operations';

type Fields = Readonly<Record<string, unknown>>;
type FieldEdit = InfoField['edit'];

/** For fields that can only be looked at. */
export const noEdit: FieldEdit = emptyBatchSpec;

/** Sets the details that `change` makes of a value. */
export function modifies(change: (value: FieldValue) => Fields): FieldEdit {
  return (type, value) => ({ type: 'modify', fields: { [type]: change(value) } });
}

export const setsField = (key: string): FieldEdit => modifies((value) => ({ [key]: value }));

/** A reference to an attribute, by its GUID. */
export const setsAttribute = (key: string): FieldEdit => modifies((guid) => ({ [key]: { guid } }));
