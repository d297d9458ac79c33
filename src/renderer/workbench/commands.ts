import { openedFile } from '../app/explorer/actions/openedFile';
import { ExplorerStore } from '../app/explorer/state/ExplorerStore';
import { FolderStore } from '../app/folders/FolderStore';
import { LayoutStore } from '../app/layout/LayoutStore';
import { ProjectsStore } from '../app/projects/ProjectsStore';
import { activeTabOf, EditorTabsStore } from '../app/tabs/EditorTabsStore';
import { focusMessageBox } from '../chat/view/panel/focusMessageBox';
import { openNewChat } from '../chat/view/panel/openNewChat';
import type { Command } from '../kit/commands/command';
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
    when: () => openedFile() !== null,
    run() {
      const path = openedFile();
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
