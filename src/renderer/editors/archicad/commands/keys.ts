import { type RefObject, useEffect } from 'react';
import { toast } from 'sonner';
import { shortcutKey } from '../../../../shared/shortcutKey';
import { matchesChord } from '../../../kit/commands/command';
import { useTabKeys } from '../../../kit/commands/keys';
import type { ArchicadEditor, ArchicadEditorState, ArchicadEditorStore } from '../editorTypes';
import { activeView } from '../store/readers';
import { nextPetRow } from '../tools/nodes/petPaletteRows';
import { toolOf } from '../tools/table';
import { actionOf } from './availability';
import { COMMANDS, runCommand } from './table';

/** Handles keys that are pressed in the editor or while nothing has the focus. */
export function useEditorKeys(frame: RefObject<HTMLElement | null>, editor: ArchicadEditor): void {
  useTabKeys(frame, (event) => editor.tools.onKey(event) || runKeyOf(editor, event));
  useEffect(() => {
    // Prevents these shortcuts of Quick Rotate from reloading the page, wherever they are pressed. The
    // commands receive them first.
    const keepPage = (event: KeyboardEvent) => {
      if (matchesChord('Mod+R', event) || matchesChord('Mod+Shift+R', event)) event.preventDefault();
    };
    window.addEventListener('keydown', keepPage);
    return () => window.removeEventListener('keydown', keepPage);
  }, []);
}

/** Handles a key that the active tool didn't use. Returns whether the key was used. */
function runKeyOf(editor: ArchicadEditor, event: KeyboardEvent): boolean {
  const { store } = editor;
  if (editor.areas.onKey(event)) return true;
  if (event.key === 'Escape') return stepBack(editor);
  const isPlainP =
    shortcutKey(event).toLowerCase() === 'p' && !event.ctrlKey && !event.metaKey && !event.altKey;
  if (isPlainP && nextPetRow(editor, event.shiftKey)) return true;
  if (event.key === ' ' && canHoldSpace(store.getState())) {
    holdSpace(store);
    return true;
  }
  const command = COMMANDS.find(({ keys }) => keys?.some((chord) => matchesChord(chord, event)));
  if (!command) return false;
  // The last point of what the user is drawing or measuring comes before the last edit.
  const takeBack = () => editor.tools.onKey(new KeyboardEvent('keydown', { key: 'Backspace' }));
  if (command.id === 'edit.undo' && takeBack()) return true;
  const { selected, drawTool, openDialog } = store.getState();
  if (
    command.id === 'edit.elementSettings' &&
    selected.length === 0 &&
    drawTool !== null &&
    toolOf(drawTool)?.draws?.kind
  ) {
    // Without a selection, the shortcut opens the settings of the active tool.
    openDialog({ id: 'toolSettings', tool: drawTool });
    return true;
  }
  if (!command.draws) {
    runCommand(editor, command);
    return true;
  }
  if (activeView(store.getState())?.kind === '3d') return false;
  const start = actionOf(command);
  // A drawing tool shows the reason itself if it can't be used here.
  if (start) start(editor);
  else toast.message(`${command.label}: coming soon`);
  return true;
}

/**
 * Cancels the first of these that is active: the pet palette, a step of the tool, the marquee, the picked
 * hole, the selection. Returns whether there was one.
 */
function stepBack({ store, tools }: ArchicadEditor): boolean {
  const state = store.getState();
  const { petPalette, tool, pickedHole, selected } = state;
  if (petPalette) {
    tools.stop('cancel');
    state.setPetPalette(null);
  } else if (tools.active()) tools.escape();
  else if (tool === 'marquee') state.setSelectionTool('arrow');
  else if (pickedHole) state.pickHole(null);
  else if (selected.length > 0) state.setSelected([]);
  else return false;
  return true;
}

function canHoldSpace(state: ArchicadEditorState): boolean {
  const { drawTool, modifyTool, boxPending } = state;
  if (drawTool !== null) return true;
  return modifyTool === null && !boxPending && activeView(state)?.kind !== '3d';
}

/**
 * While Space is held, Quick Selection is inverted. If a drawing tool is active, the next click uses the
 * outline of the room instead.
 */
function holdSpace(store: ArchicadEditorStore): void {
  const { quickHeld, holdQuick } = store.getState();
  if (quickHeld) return;
  holdQuick(true);
  const over = new AbortController();
  const release = () => {
    over.abort();
    holdQuick(false);
  };
  window.addEventListener('keyup', ({ key }) => key === ' ' && release(), { signal: over.signal });
  window.addEventListener('blur', release, { signal: over.signal });
}
