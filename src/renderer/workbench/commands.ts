import { ExplorerStore } from '../app/explorer/ExplorerStore';
import { FolderStore } from '../app/folders/FolderStore';
import { LayoutStore } from '../app/layout/LayoutStore';
import { ProjectsStore } from '../app/projects/ProjectsStore';
import { activeTabOf, EditorTabsStore, localPathOf } from '../app/tabs/EditorTabsStore';
import { focusMessageBox } from '../chat/view/panel/focusMessageBox';
import { openNewChat } from '../chat/view/panel/openNewChat';
import type { Command } from '../kit/commands/command';
import { closeDocument } from './documents/closing';
import { focusNextPane } from './panes';

const projectOfFolder = () => FolderStore.getState().folder?.projectId ?? null;
/** Returns the file that is selected in the explorer, if it is also the active document. */
function openedFromExplorer(): string | null {
  const { selected } = ExplorerStore.getState();
  const tab = activeTabOf(EditorTabsStore.getState());
  return tab && localPathOf(tab) === selected ? selected : null;
}

const { toggleLeft, toggleRight, setRightOpen } = LayoutStore.getState();

/** Commands that are available everywhere in the workbench. */
export const WORKBENCH_COMMANDS = {
  toggleExplorer: { id: 'toggleExplorer', label: 'Explorer', keys: ['Mod+B'], run: toggleLeft },
  toggleChat: { id: 'toggleChat', label: 'Chat', keys: ['Mod+Alt+B'], run: toggleRight },
  newChat: {
    id: 'newChat',
    label: 'New chat',
    keys: ['Mod+N'],
    when: () => projectOfFolder() !== null,
    run() {
      const projectId = projectOfFolder();
      if (projectId) openNewChat(projectId);
    },
  },
  closeTab: {
    id: 'closeTab',
    label: 'Close the tab',
    keys: ['Mod+W'],
    run() {
      const { activeTabKey, closeChatTab } = ProjectsStore.getState();
      const document = activeTabOf(EditorTabsStore.getState());
      if (!window.document.activeElement?.closest('[data-chat-sidebar]')) {
        if (document) closeDocument(document);
      } else if (activeTabKey !== null) closeChatTab(activeTabKey);
    },
  },
  writeToChat: {
    id: 'writeToChat',
    label: 'Write to the chat',
    keys: ['Mod+L'],
    run() {
      setRightOpen(true);
      requestAnimationFrame(focusMessageBox);
    },
  },
  renameFile: {
    id: 'renameFile',
    label: 'Rename',
    keys: ['F2'],
    // A document that was just opened from the explorer has the focus, while its file is still selected
    // there.
    when: () =>
      openedFromExplorer() !== null &&
      document.activeElement?.matches(
        '[data-pane=document] :is([role=tabpanel], [data-tab-focus], canvas)',
      ) === true,
    run() {
      const path = openedFromExplorer();
      if (path !== null) ExplorerStore.getState().beginRename(path);
    },
  },
  nextPane: { id: 'nextPane', label: 'Next pane', keys: ['F6'], run: () => focusNextPane(1) },
  previousPane: {
    id: 'previousPane',
    label: 'Previous pane',
    keys: ['Shift+F6'],
    run: () => focusNextPane(-1),
  },
} as const satisfies Readonly<Record<string, Command>>;
