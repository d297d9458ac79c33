import type { ArchicadEditorStore } from '../editorTypes';

/** Archicad lists no property groups without properties, so each tab remembers those that it has created. */
const groupsOfTabs = new WeakMap<ArchicadEditorStore, readonly string[]>();

const CREATION = 'Add the property group ';

export const groupCreationLabel = (name: string): string => `${CREATION}${name}`;

export const createdGroupsOf = (store: ArchicadEditorStore): readonly string[] =>
  groupsOfTabs.get(store) ?? [];

/** Notes that a step was done or undone, by its label. Steps that create no property group change nothing. */
export function noteGroupStep(store: ArchicadEditorStore, label: string, isDone: boolean): void {
  if (!label.startsWith(CREATION)) return;
  const name = label.slice(CREATION.length);
  const others = createdGroupsOf(store).filter((group) => group !== name);
  groupsOfTabs.set(store, isDone ? [...others, name] : others);
}
