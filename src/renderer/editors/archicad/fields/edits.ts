import type { ElementFieldName, ElementFields } from '../../../../shared/cad/archicad/elementFields';
import type { PlanElement } from '../../../../shared/cad/plan';
import { countLabel } from '../../../kit/text/text';
import type { FieldContext, FieldValue, InfoField } from '../editorTypes';
import { modifyLabel } from '../edits/labels';
import { emptyBatchSpec } from '../edits/operations';

type FieldEdit = InfoField['edit'];

/** For read-only fields. */
export const noEdit: FieldEdit = emptyBatchSpec;

/** Sets the details that `change` returns for a value. */
export function modifies(change: (value: FieldValue) => ElementFields): FieldEdit {
  return (type, value) => ({ op: 'modify', fields: { [type]: change(value) } });
}

export const setsField = (key: ElementFieldName): FieldEdit => modifies((value) => ({ [key]: value }));

/**
 * Sets a boolean. The choices of such a field, for example Yes and No, have the values "true" and "false".
 */
export const setsFlag = (key: ElementFieldName): FieldEdit =>
  modifies((value) => ({ [key]: value === 'true' }));

/** Sets a reference to an attribute, by its GUID. */
export const setsAttribute = (key: ElementFieldName): FieldEdit => modifies((guid) => ({ [key]: { guid } }));

/** Sets a value within a nested record. */
export const setsNestedDetail = (
  record: ElementFieldName,
  key: string,
  change = (value: FieldValue): unknown => value,
) => modifies((value) => ({ [record]: { [key]: change(value) } }));

/** Sets a parameter of an element's library part. */
export const setsParameter =
  (name: string): FieldEdit =>
  (_type, value) => ({ op: 'ac.gdl', params: [{ name, value }] });

/** Adds a label, so that undo names the change: "Set Pen of 3 elements". */
export function named(action: string, edit: FieldEdit): FieldEdit {
  return (type, value, context) => {
    const spec = edit(type, value, context);
    const { length } = context.elements;
    const elements = length === 1 ? 'element' : countLabel(length, 'element');
    return spec.op === 'modify' ? { ...spec, label: `${action} of ${elements}` } : spec;
  };
}

/** For changes that differ between elements. If `change` returns null, the element is omitted. */
export function modifiesEach(
  change: (value: FieldValue, element: PlanElement, context: FieldContext) => ElementFields | null,
): FieldEdit {
  return (elementType, value, context) => {
    const groups = new Map<string, { readonly ids: string[]; readonly fields: ElementFields }>();
    for (const element of context.elements) {
      const fields = element.type === elementType ? change(value, element, context) : null;
      if (!fields) continue;
      const key = JSON.stringify(fields);
      const group = groups.get(key);
      if (group) group.ids.push(element.guid);
      else groups.set(key, { ids: [element.guid], fields });
    }
    const specs = [...groups.values()].map((group) => ({ op: 'ac.modify' as const, elementType, ...group }));
    return { op: 'batch', specs, label: modifyLabel(elementType) };
  };
}
