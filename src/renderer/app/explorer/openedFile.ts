import { projectProgram } from '../../../shared/cad/programs';
import { activeTabOf, EditorTabsStore, localPathOf } from '../tabs/EditorTabsStore';
import { ExplorerStore } from './ExplorerStore';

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

/**
 * Like `openedFile`, but returns null if the document uses the keys of the clipboard and Delete itself: CAD
 * editors apply them to elements, and web pages to their fields.
 */
export function openedFileToRead(): string | null {
  const path = openedFile();
  const kind = activeTabOf(EditorTabsStore.getState())?.kind;
  return projectProgram(path) === null && kind !== 'url' ? path : null;
}

export const hasSelectedText = (): boolean => document.getSelection()?.isCollapsed === false;
