import type { ArchicadEditorStore } from '../editorTypes';

/** Lets the selection follow elements that Archicad made again under other ids. */
export function remapSelection(
  store: ArchicadEditorStore,
  replaced: readonly (readonly [old: string, now: string])[] = [],
  before: readonly string[],
): void {
  if (replaced.length === 0) return;
  const names = new Map(replaced);
  const { selected, holdSelectionEcho, setSelected } = store.getState();
  // A patch may have taken the old ones out of the selection already; what the user chose since holds.
  const isUntouched = selected.every((id) => before.includes(id));
  const next = (isUntouched ? before : selected).map((id) => names.get(id) ?? id);
  if (next.join() === selected.join()) return;
  holdSelectionEcho(next);
  setSelected(next);
}
