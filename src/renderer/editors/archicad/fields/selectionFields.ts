import { archicadPluginSupports } from '../../../../shared/cad/archicad/plugin';
import type { EditSpec, FieldContext, FieldValue, InfoField } from '../editorTypes';
import { emptyBatchSpec, mergeEditSpecs } from '../edits/operations';
import { infoFieldsOf } from './infoFields';
import type { FieldUnit } from './units';

const LINES = ['Line', 'PolyLine', 'Arc', 'Circle', 'Spline'];

/** Under which type elements of several can be changed together; null where they have nothing in common. */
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
  /** The elements differ. */
  | { readonly kind: 'varies' }
  /** Of one of them, at least, it is not known. */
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

/** One edit for elements of all these types. */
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

/** Why a value can't be taken; empty when there is nothing to say about it, and null when it can. */
export function refusalOfValue(field: InfoField, value: FieldValue, context: FieldContext): string | null {
  if (value === '' && field.clearable) return null;
  return isWithin(field, Number(value)) ? (field.refuse?.(value, context) ?? null) : '';
}

type Limits = Pick<InfoField, 'positive' | 'min' | 'max'> & { readonly kind: string };

export const isWithin = ({ kind, positive, min, max }: Limits, number: number): boolean =>
  (!positive || number > 0) &&
  (min === undefined || !(number < min)) &&
  (max === undefined || !(number > max)) &&
  (kind !== 'pen' || Number.isInteger(number));

export function fieldUnit({ kind }: Pick<InfoField, 'kind'>): FieldUnit {
  if (kind === 'angle') return 'deg';
  if (kind === 'number') return 'num';
  return kind === 'pen' ? 'pen' : 'mm';
}
