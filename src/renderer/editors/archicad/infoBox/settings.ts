import type { PlanDocument, PlanElement } from '../../../../shared/cad/plan';
import type { EditSpec, FieldContext, FieldOption, FieldValue, InfoField, ToolSetting } from '../editorTypes';

export type SettingValue = FieldValue | boolean | null;

/** A setting as the Info Box shows it, whether it is one of selected elements or of the tool in hand. */
export interface ShownSetting {
  readonly key: string;
  readonly label: string;
  readonly kind: ToolSetting['kind'];
  /** Null where there is none, or more than one. */
  readonly value: SettingValue;
  /** Of a tool: what Archicad takes where there is no value. */
  readonly inherited?: unknown;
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
  /** There is no group for it, unless a row has a place for it. */
  readonly onlyInRows?: boolean;
  /** False when the value was refused, of which the user has been told. */
  commit(value: SettingValue): Promise<boolean> | boolean;
}

interface Subject {
  readonly plan: PlanDocument;
  /** By their keys, in the order in which they are shown where no row has them. */
  readonly settings: ReadonlyMap<string, ShownSetting>;
}

export interface ToolSubject extends Subject {
  readonly kind: 'tool';
  readonly tool: string;
}

export interface SelectionSubject extends Subject {
  readonly kind: 'selection';
  readonly elements: readonly PlanElement[];
  readonly context: FieldContext;
  /** Under which they can be changed together; null where they have nothing in common. */
  readonly type: string | null;
  /** Why nothing can be written to Archicad. */
  readonly writeBlock: string | null;
  /** Changes with everything that Archicad may tell anew of them. */
  readonly revision: string | null;
  /** Also those for which the Info Box has no place. */
  readonly allSettings: readonly { readonly field: InfoField; readonly setting: ShownSetting }[];
  run(spec: EditSpec, after?: () => string | null): Promise<boolean>;
}

/** What the rows of the Info Box are about. */
export type InfoSubject = SelectionSubject | ToolSubject;

export const bySettingKey = (settings: readonly ShownSetting[]): InfoSubject['settings'] =>
  new Map(settings.map((setting) => [setting.key, setting]));
