import type { ArchicadEditor, EditorCommand } from '../editorTypes';
import { activeDatabaseId, activePlan } from '../store/readers';
import { shownStory } from '../tools/toolSession';
import { WRITES } from './flags';

/** Nothing that is hidden, since nobody would see what they change. */
function selectAll({ store }: ArchicadEditor): void {
  const state = store.getState();
  const story = shownStory(state);
  const isWorksheet = activeDatabaseId(state) !== null;
  const hidden = new Set([
    ...state.hiddenLayers,
    ...(state.plan?.layers ?? []).filter((layer) => layer.hidden).map(({ index }) => index),
  ]);
  const shown = (activePlan(state)?.elements ?? []).filter(
    (element) => (isWorksheet || element.story === story?.index) && !hidden.has(element.layer),
  );
  state.setSelected(shown.map(({ guid }) => guid).filter((id) => !state.hiddenIds.includes(id)));
}

/** What is selected, and what its settings are. Those without `run` wait for a dialog of their id. */
export const selectingCommands: readonly EditorCommand[] = [
  { id: 'edit.selectAll', label: 'Select All', keys: ['Mod+A'], run: selectAll },
  { id: 'edit.findSelect', label: 'Find & Select…', keys: ['Mod+F'], idleOnly: true },
  { id: 'edit.elementSettings', label: 'Selection Settings…', keys: ['Mod+T'], needsSelection: true },
  { id: 'std.pickUp', label: 'Pick Up Parameters', idleOnly: true },
  { id: 'std.inject', label: 'Inject Parameters', ...WRITES },
];
