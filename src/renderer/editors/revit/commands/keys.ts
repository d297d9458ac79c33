import { type RefObject, useEffect, useMemo } from 'react';
import { shortcutKey } from '../../../../shared/shortcutKey';
import { hasMod } from '../../../kit/commands/command';
import { useTabKeys } from '../../../kit/commands/keys';
import { SNAP_OVERRIDE_KEYS } from '../../../plans/snap/snapTypes';
import type { RevitEditor } from '../editorTypes';
import { undoLast } from './actions';
import { deleteItem } from './ribbon/project';
import { ShortcutTyping } from './ShortcutTyping';
import { ribbonItemOfLetters, runRevitRibbonCommand } from './table';
import { VIEW_CONTROLS } from './viewControls';

/** Maximum time in ms between the two letters of a shortcut. */
const PAIR_MS = 1200;
const MODIFIERS: ReadonlySet<string> = new Set(['Shift', 'Control', 'Alt', 'Meta', 'CapsLock']);

/** Handles keys pressed in the editor, or while no other element has the focus. */
export function useRevitKeys(frame: RefObject<HTMLElement | null>, editor: RevitEditor): void {
  const { onKey, onClick, forget } = useMemo(() => createRevitKeys(editor), [editor]);
  useTabKeys(frame, onKey);
  useEffect(() => {
    // The drawing gets the click afterwards, so the selection is still the one for which the letters were typed.
    const onPointerDown = ({ target }: PointerEvent) => {
      const isDrawing = target instanceof HTMLCanvasElement && frame.current?.contains(target) === true;
      onClick(isDrawing);
    };
    window.addEventListener('pointerdown', onPointerDown, true);
    return () => {
      window.removeEventListener('pointerdown', onPointerDown, true);
      forget();
    };
  }, [frame, onClick, forget]);
}

export interface RevitKeys {
  /** Returns whether it used the key. */
  onKey(event: KeyboardEvent): boolean;
  /** Runs a command that still waits if the user clicks in the drawing. Forgets typed letters for every click. */
  onClick(isInDrawing: boolean): void;
  /** Forgets typed letters, and cancels a command that still waits. */
  forget(): void;
}

export function createRevitKeys(editor: RevitEditor): RevitKeys {
  const { store, tools, edits } = editor;
  const typing = new ShortcutTyping();
  let first = { letter: '', at: 0 };
  const forgetLetter = () => {
    first = { letter: '', at: 0 };
  };
  const forget = () => {
    forgetLetter();
    typing.reset();
  };

  function chord(event: KeyboardEvent): boolean {
    switch (shortcutKey(event).toLowerCase()) {
      case 's':
        void edits.save();
        return true;
      case 'z':
        // The user takes back a command that has not run yet.
        if (typing.cancel()) return true;
        void (event.shiftKey ? edits.redo() : undoLast(editor));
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
    forgetLetter();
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
    if (item && !item.editsAtOnce) runRevitRibbonCommand(editor, item);
    else {
      const { selected } = store.getState();
      const isSelected = () => store.getState().selected.join() === selected.join();
      typing.runAlone(() => item && isSelected() && runRevitRibbonCommand(editor, item));
    }
    return item !== undefined;
  }

  function onKey(event: KeyboardEvent): boolean {
    const key = shortcutKey(event);
    if (MODIFIERS.has(key)) return false;
    const isLetter = /^[a-z]$/i.test(key);
    if (key === 'Escape') {
      const wasWaiting = typing.cancel();
      forget();
      return wasWaiting || stepBack(editor);
    }
    const isPlain = !hasMod(event) && !event.altKey;
    if (isPlain && tools.active() && (!isLetter || first.letter === '') && tools.onKey(event)) {
      forget();
      return true;
    }
    if (hasMod(event)) return !event.altKey && chord(event);
    if (event.altKey) return false;
    if (key.length === 1) {
      if (typing.take(event.timeStamp)) {
        forgetLetter();
        return true;
      }
      return isLetter && type(key.toUpperCase(), event.timeStamp);
    }
    forget();
    if (key === 'Tab') return !event.shiftKey && showNext(editor);
    if (key === 'Delete') {
      const { selected, phase } = store.getState();
      if (selected.length === 0 || phase !== 'ready') return false;
      runRevitRibbonCommand(editor, deleteItem);
      return true;
    }
    return false;
  }

  function onClick(isInDrawing: boolean): void {
    if (isInDrawing) typing.runNow();
    forget();
  }

  return { onKey, onClick, forget };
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
