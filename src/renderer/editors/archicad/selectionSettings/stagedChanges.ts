import type { ElementFields } from '../../../../shared/cad/archicad/elementFields';
import type { EditSpec, EditStep, FieldContext } from '../editorTypes';
import { elementTypeLabel } from '../edits/labels';
import { mergeEditSpecs, mergeFieldSets } from '../edits/operations';
import type { SettingValue } from '../palettes/infoBox/settings';

/** A setting changed in the dialog. It is sent to Archicad when the user clicks OK. */
export interface StagedChange {
  readonly shown: SettingValue;
  /** Creates the edit. Called again after other changes, because some edits depend on them. */
  edit(context: FieldContext): EditSpec;
  /** Returns a message for the user after the edit has succeeded, or null. */
  after?(): string | null;
}

/** Keyed by setting, in the order in which the settings were first changed. */
export type StagedChanges = ReadonlyMap<string, StagedChange>;

export const STORY_KEY = 'story';
export const fieldKey = (key: string): string => `type.${key}`;

/**
 * Returns the elements as they will be after the changes, so that options that a change enables are available
 * at once.
 */
export function withChanges(context: FieldContext, changes: StagedChanges): FieldContext {
  const moved = onStagedStory(context, changes);
  const types = new Map(moved.elements.map(({ guid, type }) => [guid, type]));
  const details = new Map(moved.details);
  for (const { edit } of changes.values()) {
    const spec = edit(moved);
    for (const [id, before] of details) {
      details.set(id, fieldsOfStep(spec, id, types.get(id) ?? '').reduce(mergeFieldSets, before));
    }
  }
  return { ...moved, details };
}

/** Returns the fields that an edit sets in one element, in the order in which it sets them. */
function fieldsOfStep(step: EditStep, id: string, type: string): readonly ElementFields[] {
  if (step.op === 'batch') return step.specs.flatMap((each) => fieldsOfStep(each, id, type));
  if (step.op === 'ac.modify') return !step.ids || step.ids.includes(id) ? [step.fields] : [];
  if (step.op !== 'modify') return [];
  const changed: Readonly<Partial<Record<string, ElementFields>>> = step.fields;
  return changed[type] ? [changed[type]] : [];
}

/** Settings that replace each other: the type of a structure, and the structure itself. */
const STRUCTURE_KEYS = [fieldKey('structureType'), fieldKey('structureId')];

/** Adds a change. It replaces an earlier change of the same setting. */
export function withChange(changes: StagedChanges, key: string, change: StagedChange): StagedChanges {
  const others = STRUCTURE_KEYS.includes(key)
    ? [...changes].filter(([other]) => other === key || !STRUCTURE_KEYS.includes(other))
    : changes;
  return new Map(others).set(key, change);
}

/** Applies a staged change of the story first, because heights are relative to the element's story. */
function onStagedStory(context: FieldContext, changes: StagedChanges): FieldContext {
  const staged = changes.get(STORY_KEY);
  if (!staged) return context;
  const story = Number(staged.shown);
  return { ...context, elements: context.elements.map((element) => ({ ...element, story })) };
}

/** Combines all changes into one step that can be undone. Returns null if there are none. */
export function stagedEdit(changes: StagedChanges, context: FieldContext, count: number): EditSpec | null {
  const topLink = changes.get(fieldKey('topLink'));
  const isLinked = topLink !== undefined && topLink.shown !== '0';
  const final = onStagedStory(context, changes);
  const specs = mergeEditSpecs(
    [...changes]
      // A wall that is linked to an upper story has no height of its own.
      .filter(([key]) => !(isLinked && key === fieldKey('height')))
      .map(([, { edit }]) => edit(final))
      .filter((spec) => spec.op !== 'batch' || spec.specs.length > 0),
  );
  const [first, ...others] = specs;
  if (!first) return null;
  if (others.length === 0) return first;
  const [type, ...types] = new Set(context.elements.map((element) => element.type));
  const elements = count === 1 ? 'element' : `${count} elements`;
  const isOfOneType = type !== undefined && types.length === 0;
  return {
    op: 'batch',
    specs,
    label: isOfOneType ? `Change ${elementTypeLabel(type)}` : `Change the settings of ${elements}`,
  };
}
