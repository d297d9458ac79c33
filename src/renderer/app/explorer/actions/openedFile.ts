import { projectProgram } from '../../../../shared/cad/programs';
import type { Stop } from '../../../../shared/lifecycle';
import { activeTabOf, EditorTabsStore, localPathOf } from '../../tabs/EditorTabsStore';
import { ExplorerStore } from '../state/ExplorerStore';

/**
 * Returns the file that is selected in the explorer, if it is also the active document and has the focus
 * there. That is the case after a click on the file, which opens it.
 */
export function openedFile(): string | null {
  const { selected } = ExplorerStore.getState();
  const tab = activeTabOf(EditorTabsStore.getState());
  if (selected === null || !tab || localPathOf(tab) !== selected) return null;
  return document.activeElement?.matches(
    '[data-pane=document] :is([role=tabpanel], [data-tab-focus], canvas)',
  )
    ? selected
    : null;
}

/** Whether the user has opened a file from the explorer, and has not clicked into a document since. */
let isJustOpened = false;

/** Notes that a file is opened from the explorer. Its keys then also work in the document. */
export function noteOpening(): void {
  isJustOpened = true;
  // Text that is still selected in a document would be copied instead of the file.
  document.getSelection()?.removeAllRanges();
}

/** Notes when the user clicks into a document, which gets the keys from then on. */
export function followDocumentClicks(): Stop {
  const listener = ({ target }: Event) => {
    if (target instanceof Element && target.closest('[data-pane=document]')) isJustOpened = false;
  };
  document.addEventListener('pointerdown', listener, true);
  return () => document.removeEventListener('pointerdown', listener, true);
}

/**
 * Like `openedFile`, but returns null if the keys of the clipboard and Delete are for the document: the user
 * may have clicked into it or selected its text, CAD editors apply these keys to elements, and web pages to
 * their fields.
 */
export function openedFileToRead(): string | null {
  const path = openedFile();
  const kind = activeTabOf(EditorTabsStore.getState())?.kind;
  if (!isJustOpened || projectProgram(path) !== null || kind === 'url') return null;
  return document.getSelection()?.isCollapsed === false ? null : path;
}
