import { archicadPluginSupports } from '../../../../shared/cad/archicad/plugin';
import type { EditSpec, FieldContext, FieldValue, InfoField, ToolSetting } from '../editorTypes';
import { emptyBatchSpec, mergeEditSpecs } from '../edits/operations';
import { infoFieldsOf } from './infoFields';
import { type FieldUnit, infoUnits } from './units';

const LINES = ['Line', 'PolyLine', 'Arc', 'Circle', 'Spline'];

/** Returns the type whose fields apply to all selected elements, or null if they have none in common. */
export function commonEditType(types: readonly string[]): string | null {
  const areAll = (known: readonly string[]) => types.every((type) => known.includes(type));
  if (types.length < 2) return types[0] ?? null;
  if (areAll(['Door', 'Window'])) return 'Door';
  return areAll(LINES) ? 'LineFamily' : null;
}

export function selectionFields(
  type: string,
  addonVersion: string | undefined,
  context: FieldContext,
): readonly InfoField[] {
  return infoFieldsOf(type).filter(
    ({ feature, hidden }) =>
      (!feature || archicadPluginSupports(addonVersion, feature)) && !hidden?.(context),
  );
}

export type SharedValue =
  | { readonly kind: 'known'; readonly value: FieldValue }
  /** The elements have different values. */
  | { readonly kind: 'varies' }
  /** The value of at least one element is unknown. */
  | { readonly kind: 'unread' };

const isSame = (a: FieldValue, b: FieldValue) =>
  typeof a === 'number' && typeof b === 'number' ? Math.abs(a - b) <= 1e-7 : a === b;

export function sharedFieldValue({ read }: InfoField, { elements, details }: FieldContext): SharedValue {
  const values = elements.map((element) => read(details.get(element.guid), element));
  const known = values.filter((value) => value !== undefined);
  const [first] = known;
  if (first === undefined || known.length < values.length) return { kind: 'unread' };
  return known.every((value) => isSame(first, value)) ? { kind: 'known', value: first } : { kind: 'varies' };
}

/** Returns a single edit for elements of all given types. */
export function fieldEditSpec(
  field: InfoField,
  types: readonly string[],
  value: FieldValue,
  context: FieldContext,
): EditSpec {
  const specs = types.map((type) => field.edit(type, value, context));
  const [first, ...others] = mergeEditSpecs(specs);
  if (first?.op === 'modify' && others.length === 0) {
    const label = specs.find((spec) => spec.op === 'modify')?.label;
    return label === undefined ? first : { ...first, label };
  }
  return specs[0] ?? emptyBatchSpec();
}

/** Returns why a value is refused, or null if it is accepted. */
export function refusalOfValue(field: InfoField, value: FieldValue, context: FieldContext): string | null {
  if (value === '' && field.clearable) return null;
  return refusalOfNumber(field, Number(value)) ?? field.refuse?.(value, context) ?? null;
}

type Limits = Pick<InfoField, 'label' | 'positive' | 'min' | 'max'> & Pick<ToolSetting, 'kind'>;

const UNIT_NAMES: Readonly<Record<FieldUnit, string>> = { mm: ' mm', deg: '°', num: '', pen: '' };

/** Returns why a number is outside the limits of its field, or null if it is within them. */
export function refusalOfNumber(field: Limits, number: number): string | null {
  const { kind, label, positive, min, max } = field;
  const unit = fieldUnit(field);
  const textOf = (limit: number) => infoUnits[unit].toText(limit) + UNIT_NAMES[unit];
  if (positive && !(number > 0)) return `${label} must be more than 0`;
  if (min !== undefined && number < min) return `${label} must be at least ${textOf(min)}`;
  if (max !== undefined && number > max) return `${label} must be at most ${textOf(max)}`;
  return kind === 'pen' && !Number.isInteger(number) ? `${label} must be a whole number` : null;
}

export function fieldUnit({ kind }: Pick<ToolSetting, 'kind'>): FieldUnit {
  if (kind === 'angle') return 'deg';
  if (kind === 'number') return 'num';
  return kind === 'pen' ? 'pen' : 'mm';
}
