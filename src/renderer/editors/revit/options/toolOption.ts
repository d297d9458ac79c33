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

/** One control of the Options Bar. */
export type ToolOption =
  | { readonly kind: 'rule' }
  | { readonly kind: 'text'; readonly text: string; readonly title?: string }
  | {
      /** Metres are typed as millimetres; "plain" is a number without a unit. */
      readonly kind: 'mm' | 'deg' | 'plain';
      readonly label: string;
      readonly title?: string;
      readonly value: number;
      /** Off without it. */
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
      /** Told the id as a text. Off without it. */
      onChoice?(id: string): void;
    }
  | {
      readonly kind: 'check';
      readonly label: string;
      readonly title?: string;
      readonly checked: boolean;
      /** Off without it. */
      onToggle?(): void;
    }
  | { readonly kind: 'button'; readonly label: string; readonly title: string; onPress?(): void };

export interface Choice {
  readonly id: string | number;
  readonly name: string;
}

/** What the bar knows when it asks for the options of a tool. */
export interface OptionContext<Source extends ValueSource = never> {
  readonly placement: RevitPlacementState<Source> | null;
  readonly sketch: RevitSketch | null;
  /** All levels, the lowest first. */
  readonly levels: readonly RevitNamed[];
  /** Those above the story that is shown. */
  readonly levelsAbove: readonly RevitNamed[];
  readonly story: { readonly name: string; readonly levelId: number | null };
  readonly view: Pick<RevitTargetView, 'scale' | 'sheet'> & { readonly name: string | null };
  readonly lists: OptionLists;
  set(key: PlacementValueName<Source>, value: PlacementValue): void;
  setSlope(lineId: string, angle: number): void;
  /** Has the running tool change one of its settings itself. */
  command(id: RevitToolCommand): void;
}

export type Options<Source extends ValueSource> = (context: OptionContext<Source>) => readonly ToolOption[];

/** By the tool that runs. */
export type OptionTable = { readonly [Kind in PlacementKind]?: Options<Kind> };

/** What Revit was asked for the running tool; absent until it has answered. */
export interface OptionLists {
  /** Null when Revit could not tell them. */
  readonly lineStyles?: readonly string[] | null;
  /** Null as well. */
  readonly systems?: readonly RevitNamed[] | null;
  readonly revisions?: readonly RevitNamed[];
}

export const RULE: ToolOption = { kind: 'rule' };

/** Controls that show a placement value and write it back. */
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
    /** Of ids that are numbers. */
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

/** Shown as Revit has them, and not to be had yet. */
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
