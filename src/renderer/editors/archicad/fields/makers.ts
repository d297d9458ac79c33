import type { ElementFieldName } from '../../../../shared/cad/archicad/elementFields';
import type { PlanElement } from '../../../../shared/cad/plan';
import { filledText, flag, number } from '../../../../shared/read';
import type { FieldOption, InfoField } from '../editorTypes';
import { setsField, setsFlag } from './edits';

/**
 * The functions in this file create fields for details of the same name. Until Archicad has returned the
 * details, `planned` reads the value from the plan.
 */

type Options = Partial<Omit<InfoField, 'key' | 'label' | 'kind'>>;

interface Known<Value> extends Options {
  readonly planned?: (element: PlanElement) => Value | undefined;
}

export function measure(
  kind: 'length' | 'angle' | 'number' | 'pen',
  key: ElementFieldName,
  label: string,
  { planned, ...options }: Known<number> = {},
): InfoField {
  return {
    kind,
    key,
    label,
    edit: setsField(key),
    read: (details, element) => number(details?.[key]) ?? planned?.(element),
    ...options,
  };
}

export const pen = (key: ElementFieldName, label: string, options: Known<number> = {}): InfoField =>
  measure('pen', key, label, { min: 1, max: 255, ...options });

export function textField(
  key: ElementFieldName,
  label: string,
  { planned, ...options }: Known<string> = {},
): InfoField {
  return {
    kind: 'text',
    key,
    label,
    edit: setsField(key),
    read: (details, element) => filledText(details?.[key]) ?? planned?.(element),
    ...options,
  };
}

export function choice(
  key: ElementFieldName,
  label: string,
  choices: readonly FieldOption[],
  options: Known<string> = {},
): InfoField {
  return { ...textField(key, label, options), kind: 'select', options: () => choices };
}

const SWITCHES = { On: ['On', 'Off'], Yes: ['Yes', 'No'] } as const;

/** Returns the choices for a boolean field. */
export function switchOptions(name: keyof typeof SWITCHES): readonly FieldOption[] {
  const [on, off] = SWITCHES[name];
  return [
    { value: 'true', label: on },
    { value: 'false', label: off },
  ];
}

export function onOff(
  name: keyof typeof SWITCHES,
  key: ElementFieldName,
  label: string,
  { planned, ...options }: Known<boolean> = {},
): InfoField {
  return {
    kind: 'select',
    key,
    label,
    edit: setsFlag(key),
    options: () => switchOptions(name),
    read: (details, element) => (flag(details?.[key]) ?? planned?.(element))?.toString(),
    ...options,
  };
}
