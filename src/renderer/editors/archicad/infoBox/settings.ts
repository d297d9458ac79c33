import type { PlanDocument } from '../../../../shared/cad/plan';
import type { FieldOption, FieldValue, ToolSetting } from '../editorTypes';

export type SettingValue = FieldValue | boolean | null;

/** A setting as the Info Box shows it, whether it is one of selected elements or of the tool in hand. */
export interface ShownSetting {
  readonly key: string;
  readonly label: string;
  readonly kind: ToolSetting['kind'];
  /** Null where there is none, or more than one. */
  readonly value: SettingValue;
  /** What stands in the place of a value. */
  readonly placeholder: string;
  readonly options: readonly FieldOption[];
  /** Why it can't be changed. */
  readonly blocked: string | null;
  readonly hint?: string;
  /** Of a library part: the type of elements that can be made of it. */
  readonly partsOf?: string;
  /** What no choice of one's own is called; without it, there has to be one. */
  readonly emptyLabel?: string;
  /** False when the value was refused, of which the user has been told. */
  commit(value: SettingValue): Promise<boolean> | boolean;
}

/** What the rows of the Info Box are about. */
export interface InfoSubject {
  readonly kind: 'selection' | 'tool';
  readonly plan: PlanDocument;
  /** By their keys, in the order in which they are shown where no row has them. */
  readonly settings: ReadonlyMap<string, ShownSetting>;
}

export const bySettingKey = (settings: readonly ShownSetting[]): InfoSubject['settings'] =>
  new Map(settings.map((setting) => [setting.key, setting]));
