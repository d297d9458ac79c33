import type { ElementFieldName, ElementFields } from '../../../../shared/cad/archicad/elementFields';
import type { PlanElement } from '../../../../shared/cad/plan';
import { countLabel } from '../../../kit/text';
import type { FieldContext, FieldValue, InfoField } from '../editorTypes';
import { modifyLabel } from '../edits/labels';
import { emptyBatchSpec } from '../edits/operations';

type FieldEdit = InfoField['edit'];

/** For fields that can only be looked at. */
export const noEdit: FieldEdit = emptyBatchSpec;

/** Sets the details that `change` makes of a value. */
export function modifies(change: (value: FieldValue) => ElementFields): FieldEdit {
  return (type, value) => ({ op: 'modify', fields: { [type]: change(value) } });
}

export const setsField = (key: ElementFieldName): FieldEdit => modifies((value) => ({ [key]: value }));

/** Values of choices such as Yes and No are texts. */
export const setsFlag = (key: ElementFieldName): FieldEdit =>
  modifies((value) => ({ [key]: value === 'true' }));

/** A reference to an attribute, by its GUID. */
export const setsAttribute = (key: ElementFieldName): FieldEdit => modifies((guid) => ({ [key]: { guid } }));

/** Sets a detail inside of a record of them. */
export const setsNestedDetail = (
  record: ElementFieldName,
  key: string,
  change = (value: FieldValue): unknown => value,
) => modifies((value) => ({ [record]: { [key]: change(value) } }));

/** A parameter of an element's library part. */
export const setsParameter =
  (name: string): FieldEdit =>
  (_type, value) => ({ op: 'ac.gdl', params: [{ name, value }] });

/** Undo then tells what was set: "Set Pen of 3 elements". */
export function named(action: string, edit: FieldEdit): FieldEdit {
  return (type, value, context) => {
    const spec = edit(type, value, context);
    const { length } = context.elements;
    const elements = length === 1 ? 'element' : countLabel(length, 'element');
    return spec.op === 'modify' ? { ...spec, label: `${action} of ${elements}` } : spec;
  };
}

/** For what differs from element to element. Those for which there is nothing to change are left out. */
export function modifiesEach(
  change: (value: FieldValue, element: PlanElement, context: FieldContext) => ElementFields | null,
): FieldEdit {
  return (elementType, value, context) => {
    const alike = new Map<string, { readonly ids: string[]; readonly fields: ElementFields }>();
    for (const element of context.elements) {
      const fields = element.type === elementType ? change(value, element, context) : null;
      if (!fields) continue;
      const key = JSON.stringify(fields);
      const group = alike.get(key);
      if (group) group.ids.push(element.guid);
      else alike.set(key, { ids: [element.guid], fields });
    }
    const specs = [...alike.values()].map((group) => ({ op: 'ac.modify' as const, elementType, ...group }));
    return { op: 'batch', specs, label: modifyLabel(elementType) };
  };
}
