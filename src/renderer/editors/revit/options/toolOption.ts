import { numberOr } from '../../../../shared/read';
import type {
  PlacementValue,
  RevitNamed,
  RevitPlacementState,
  RevitSketch,
  RevitTargetView,
} from '../editorTypes';
import type { PlacementKind, PlacementValueName, ValueSource } from '../tools/placement/defaults';
import type { RevitToolCommand } from '../tools/toolCommands';

/** A control in the Options Bar. */
export type ToolOption =
  | { readonly kind: 'rule' }
  | { readonly kind: 'text'; readonly text: string; readonly title?: string }
  | {
      /** "mm" values are stored in metres and typed in millimetres. "plain" values have no unit. */
      readonly kind: 'mm' | 'deg' | 'plain';
      readonly label: string;
      readonly title?: string;
      readonly value: number;
      /** Disabled if absent. */
      onCommit?(value: number): void;
    }
  | {
      readonly kind: 'line';
      readonly label: string;
      readonly title?: string;
      readonly value: string;
      onCommit(value: string): void;
    }
  | {
      readonly kind: 'choice';
      readonly label: string;
      readonly title?: string;
      readonly value: string | number;
      readonly choices: readonly Choice[];
      /** Called with the id as a string. Disabled if absent. */
      onChoice?(id: string): void;
    }
  | {
      readonly kind: 'check';
      readonly label: string;
      readonly title?: string;
      readonly checked: boolean;
      /** Disabled if absent. */
      onToggle?(): void;
    }
  | { readonly kind: 'button'; readonly label: string; readonly title: string; onPress?(): void };

export interface Choice {
  readonly id: string | number;
  readonly name: string;
}

/** State from which a tool derives its options. */
export interface OptionContext<Source extends ValueSource = never> {
  readonly placement: RevitPlacementState<Source> | null;
  readonly sketch: RevitSketch | null;
  /** All levels, sorted by elevation, lowest first. */
  readonly levels: readonly RevitNamed[];
  /** Levels above the current story. */
  readonly levelsAbove: readonly RevitNamed[];
  readonly story: { readonly name: string; readonly levelId: number | null };
  readonly view: Pick<RevitTargetView, 'scale' | 'sheet'> & { readonly name: string | null };
  readonly lists: OptionLists;
  set(key: PlacementValueName<Source>, value: PlacementValue): void;
  setSlope(lineId: string, angle: number): void;
  /** Sends a command to the running tool, for settings that the tool changes itself. */
  command(id: RevitToolCommand): void;
}

export type Options<Source extends ValueSource> = (context: OptionContext<Source>) => readonly ToolOption[];

/** Keyed by tool. */
export type OptionTable = { readonly [Kind in PlacementKind]?: Options<Kind> };

/** Lists that the running tool has requested from Revit. Each is absent until Revit has returned it. */
export interface OptionLists {
  /** Null if Revit didn't return them. */
  readonly lineStyles?: readonly string[] | null;
  /** Null if Revit didn't return them. */
  readonly systems?: readonly RevitNamed[] | null;
  readonly revisions?: readonly RevitNamed[];
}

export const RULE: ToolOption = { kind: 'rule' };

/** Returns functions that create controls for placement values. */
export function valueOptions<Source extends ValueSource>({
  placement,
  set,
}: Pick<OptionContext<Source>, 'placement' | 'set'>) {
  type Key = PlacementValueName<Source>;
  const held = (key: Key) => placement?.values[key] ?? null;
  const numberOf = (key: Key, initial = 0): number => numberOr(held(key), initial);
  const textOf = (key: Key, initial = ''): string => String(held(key) ?? initial);
  const isOn = (key: Key) => held(key) === true;
  const isOnUnlessOff = (key: Key) => held(key) !== false;
  return {
    numberOf,
    textOf,
    isOn,
    isOnUnlessOff,
    mm: (label: string, key: Key, initial = 0, title?: string): ToolOption => ({
      kind: 'mm',
      label,
      value: numberOf(key, initial),
      onCommit: (value) => set(key, value),
      ...(title && { title }),
    }),
    /** Creates a choice whose ids are numbers. */
    pick: (
      label: string,
      key: Key,
      initial: number,
      choices: readonly Choice[],
      title?: string,
    ): ToolOption => ({
      kind: 'choice',
      label,
      choices,
      value: numberOf(key, initial),
      onChoice: (id) => set(key, Number(id)),
      ...(title && { title }),
    }),
    pickText: (
      label: string,
      key: Key,
      initial: string,
      choices: readonly Choice[],
      title?: string,
    ): ToolOption => ({
      kind: 'choice',
      label,
      choices,
      value: textOf(key, initial),
      onChoice: (id) => set(key, id),
      ...(title && { title }),
    }),
  };
}

export const text = (shown: string, title?: string): ToolOption => ({
  kind: 'text',
  text: shown,
  ...(title && { title }),
});

export const check = (label: string, checked: boolean, onToggle: () => void, title?: string): ToolOption => ({
  kind: 'check',
  label,
  checked,
  onToggle,
  ...(title && { title }),
});

/** Creates a disabled check box for a feature of Revit that is not available yet. */
export const offCheck = (label: string, title = 'Coming soon', checked = false): ToolOption => ({
  kind: 'check',
  label,
  title,
  checked,
});
export const onlyChoice = (label: string, name: string, title?: string): ToolOption => ({
  kind: 'choice',
  label,
  value: name,
  choices: [{ id: name, name }],
  ...(title && { title }),
});

export const choices = (...names: readonly string[]): readonly Choice[] =>
  names.map((name, id) => ({ id, name }));
