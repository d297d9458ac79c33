import type { ArchicadEditorStore } from '../editorTypes';

/** Updates the selection when Archicad has replaced elements with new ones under other ids. */
export function remapSelection(
  store: ArchicadEditorStore,
  replaced: readonly (readonly [old: string, now: string])[] = [],
  before: readonly string[],
): void {
  if (replaced.length === 0) return;
  const names = new Map(replaced);
  const { selected, holdSelectionEcho, setSelected } = store.getState();
  // A patch may already have removed the old elements from the selection. If the user has selected something
  // else since, that selection stays.
  const isUntouched = selected.every((id) => before.includes(id));
  const next = (isUntouched ? before : selected).map((id) => names.get(id) ?? id);
  if (next.join() === selected.join()) return;
  holdSelectionEcho(next);
  setSelected(next);
}
