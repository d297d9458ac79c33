import type { PlanDocument, PlanElement } from '../../../../../shared/cad/plan';
import type {
  EditSpec,
  FieldContext,
  FieldOption,
  FieldValue,
  InfoField,
  ToolSetting,
} from '../../editorTypes';

export type SettingValue = FieldValue | boolean | null;

/** A setting in the Info Box, either of the selected elements or of the active tool. */
export interface ShownSetting {
  readonly key: string;
  readonly label: string;
  readonly kind: ToolSetting['kind'];
  /** Null if there is no value, or if the selected elements differ. */
  readonly value: SettingValue;
  /** For a tool: Archicad's default, which applies if there is no value. */
  readonly inherited?: unknown;
  /** Text shown if there is no value. */
  readonly placeholder: string;
  readonly options: readonly FieldOption[];
  /** Reason why the setting can't be changed, or null. */
  readonly blocked: string | null;
  readonly hint?: string;
  /** For a library part: the element type that it must be suitable for. */
  readonly partsOf?: string;
  /** Label of the empty choice. If omitted, a value is required. */
  readonly emptyLabel?: string;
  /** Whether the setting is only shown if the type's layout contains it. */
  readonly onlyInRows?: boolean;
  /** Returns false if the value was refused. The user has then already been told why. */
  commit(value: SettingValue): Promise<boolean> | boolean;
}

interface Subject {
  readonly plan: PlanDocument;
  /** Keyed by setting. The order applies to settings without a special arrangement. */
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
  /** Element type whose settings apply to all selected elements, or null if they have none in common. */
  readonly type: string | null;
  /** Reason why nothing can be written to Archicad, or null. */
  readonly writeBlock: string | null;
  /** Changes whenever Archicad may return new data for the elements. */
  readonly revision: string | null;
  /** All settings, including those that the Info Box doesn't show. */
  readonly allSettings: readonly { readonly field: InfoField; readonly setting: ShownSetting }[];
  run(spec: EditSpec, after?: () => string | null): Promise<boolean>;
}

/** Subject of the Info Box: the selected elements or the active tool. */
export type InfoSubject = SelectionSubject | ToolSubject;

export const bySettingKey = (settings: readonly ShownSetting[]): InfoSubject['settings'] =>
  new Map(settings.map((setting) => [setting.key, setting]));
