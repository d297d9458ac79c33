import { openedFile } from '../app/explorer/actions/openedFile';
import { ExplorerStore } from '../app/explorer/state/ExplorerStore';
import { FolderStore } from '../app/folders/FolderStore';
import { LayoutStore } from '../app/layout/LayoutStore';
import { ProjectsStore } from '../app/projects/ProjectsStore';
import { activeTabOf, EditorTabsStore } from '../app/tabs/EditorTabsStore';
import { focusMessageBox } from '../chat/view/panel/focusMessageBox';
import { openNewChat } from '../chat/view/panel/openNewChat';
import type { Command } from '../kit/commands/command';
import { PAGE_KEYS, RENAME_KEY } from '../kit/commands/pageKeys';
import { closeDocument } from './documents/closing';
import { focusNextPane } from './panes';

const projectOfFolder = () => FolderStore.getState().folder?.projectId ?? null;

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
    keys: [PAGE_KEYS.closeTab],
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
    keys: [RENAME_KEY],
    when: () => openedFile() !== null,
    run() {
      const path = openedFile();
      if (path !== null) ExplorerStore.getState().beginRename(path);
    },
  },
  nextPane: { id: 'nextPane', label: 'Next pane', keys: [PAGE_KEYS.nextPane], run: () => focusNextPane(1) },
  previousPane: {
    id: 'previousPane',
    label: 'Previous pane',
    keys: [PAGE_KEYS.previousPane],
    run: () => focusNextPane(-1),
  },
} as const satisfies Readonly<Record<string, Command>>;
