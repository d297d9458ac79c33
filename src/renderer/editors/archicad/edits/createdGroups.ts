import type { ArchicadEditorStore } from '../editorTypes';

/** Property groups created in each tab. Archicad doesn't list groups without properties. */
const groupsOfTabs = new WeakMap<ArchicadEditorStore, readonly string[]>();

const CREATION = 'Add the property group ';

export const groupCreationLabel = (name: string): string => `${CREATION}${name}`;

export const createdGroupsOf = (store: ArchicadEditorStore): readonly string[] =>
  groupsOfTabs.get(store) ?? [];

/** Records that a step was done or undone. Only steps whose label creates a property group have an effect. */
export function noteGroupStep(store: ArchicadEditorStore, label: string, isDone: boolean): void {
  if (!label.startsWith(CREATION)) return;
  const name = label.slice(CREATION.length);
  const others = createdGroupsOf(store).filter((group) => group !== name);
  groupsOfTabs.set(store, isDone ? [...others, name] : others);
}
