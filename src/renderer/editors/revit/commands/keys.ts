import { type RefObject, useMemo } from 'react';
import { hasMod } from '../../../kit/commands/command';
import { useTabKeys } from '../../../kit/commands/keys';
import { SNAP_OVERRIDE_KEYS } from '../../../plans/snap/snapTypes';
import type { RevitEditor } from '../editorTypes';
import { deleteItem } from './ribbon/project';
import { runRevitRibbonCommand } from './runCommand';
import { ribbonItemOfLetters } from './table';
import { undoLast } from './undo';
import { VIEW_CONTROLS } from './viewControls';

/** Maximum time in ms between the two letters of a shortcut. */
const PAIR_MS = 1200;

/** Handles keys pressed in the editor, or while no other element has the focus. */
export function useRevitKeys(frame: RefObject<HTMLElement | null>, editor: RevitEditor): void {
  const handle = useMemo(() => createRevitKeys(editor), [editor]);
  useTabKeys(frame, handle);
}

/** Creates a handler that returns whether it used the key. */
export function createRevitKeys(editor: RevitEditor): (event: KeyboardEvent) => boolean {
  const { store, tools, edits } = editor;
  let first = { letter: '', at: 0 };
  const forget = () => {
    first = { letter: '', at: 0 };
  };

  function chord({ key, shiftKey }: KeyboardEvent): boolean {
    switch (key.toLowerCase()) {
      case 's':
        void edits.save();
        return true;
      case 'z':
        void (shiftKey ? edits.redo() : undoLast(editor));
        return true;
      case 'y':
        void edits.redo();
        return true;
      case 'a':
        // The browser would select the texts of the page.
        return true;
      default:
        return false;
    }
  }

  /** `at` is the time when the key was pressed. A busy page may handle it much later. */
  function type(letter: string, at: number): boolean {
    const letters = first.letter !== '' && at - first.at < PAIR_MS ? first.letter + letter : letter;
    if (letters.length === 1) {
      first = { letter, at };
      return true;
    }
    forget();
    const snap = tools.active() ? SNAP_OVERRIDE_KEYS[letters] : undefined;
    if (snap) {
      tools.snapOverride(snap);
      return true;
    }
    const control = VIEW_CONTROLS.find(({ keys }) => keys === letters);
    if (control) {
      control.run(editor);
      return true;
    }
    const item = ribbonItemOfLetters(letters);
    if (item) runRevitRibbonCommand(editor, item);
    return item !== undefined;
  }

  return (event) => {
    const { key } = event;
    const isLetter = /^[a-z]$/i.test(key);
    if (key === 'Escape') {
      forget();
      return stepBack(editor);
    }
    const isPlain = !hasMod(event) && !event.altKey;
    if (isPlain && tools.active() && (!isLetter || first.letter === '') && tools.onKey(event)) {
      forget();
      return true;
    }
    if (hasMod(event)) return !event.altKey && chord(event);
    if (event.altKey) return false;
    if (key === 'Tab') return !event.shiftKey && showNext(editor);
    if (key === 'Delete') {
      const { selected, phase } = store.getState();
      if (selected.length === 0 || phase !== 'ready') return false;
      runRevitRibbonCommand(editor, deleteItem);
      return true;
    }
    return isLetter && type(key.toUpperCase(), event.timeStamp);
  };
}

function showNext({ store, tools, alternates }: RevitEditor): boolean {
  if (tools.active() || store.getState().hovered === null) return false;
  const hovered = alternates.next();
  if (hovered !== null) store.getState().hover(hovered);
  return hovered !== null;
}

/** Cancels one thing at a time: a step of the tool, then the selection, then the selection box mode. */
function stepBack({ store, tools }: RevitEditor): boolean {
  const { selected, areaSelect, setSelected, setAreaSelect } = store.getState();
  if (tools.active()) tools.escape();
  else if (selected.length > 0) setSelected([]);
  else if (areaSelect) setAreaSelect(false);
  else return false;
  return true;
}
