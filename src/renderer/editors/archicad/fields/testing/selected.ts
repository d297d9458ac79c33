import type { PlanDocument, PlanElement } from '../../../../../shared/cad/plan';
import { planOf } from '../../../../plans/testing/planOf';
import type { FieldContext, FieldValue, InfoField } from '../../editorTypes';
import {
  commonEditType,
  fieldEditSpec,
  refusalOfValue,
  selectionFields,
  sharedFieldValue,
} from '../selectionFields';

type Details = Readonly<Record<string, unknown>>;

export interface Selected {
  readonly elements: readonly PlanElement[];
  /** Details returned by Archicad, keyed by GUID. */
  readonly details?: Readonly<Record<string, Details>>;
  /** Elements that are not selected. */
  readonly others?: readonly PlanElement[];
  readonly changes?: Partial<PlanDocument>;
  readonly addonVersion?: string;
}

/** Returns the state of the fields for selected elements, as functions that take a field's key. */
export function selected({ elements, details = {}, others = [], changes, addonVersion }: Selected) {
  const plan = planOf([...elements, ...others], changes);
  const context: FieldContext = { plan, elements, details: new Map(Object.entries(details)) };
  const types = [...new Set(elements.map(({ type }) => type))];
  const fields = selectionFields(commonEditType(types) ?? '', addonVersion, context);
  const field = (key: string): InfoField => {
    const found = fields.find((each) => each.key === key);
    if (!found) throw new Error(`No field ${key}`);
    return found;
  };
  return {
    keys: fields.map(({ key }) => key),
    value: (key: string) => sharedFieldValue(field(key), context),
    blocked: (key: string) => field(key).blocked?.(context) ?? null,
    options: (key: string) =>
      field(key)
        .options?.(context)
        .map(({ label }) => label),
    refusal: (key: string, value: FieldValue) => refusalOfValue(field(key), value, context),
    edit: (key: string, value: FieldValue) => fieldEditSpec(field(key), types, value, context),
    after: (key: string, value: FieldValue) => field(key).after?.(value, context) ?? null,
  };
}
