import { FolderStore } from '../app/folders/FolderStore';
import { LayoutStore } from '../app/layout/LayoutStore';
import { ProjectsStore } from '../app/projects/ProjectsStore';
import { activeTabOf, EditorTabsStore } from '../app/tabs/EditorTabsStore';
import { focusMessageBox } from '../chat/view/panel/focusMessageBox';
import type { Command } from '../kit/commands/command';
import { closeDocument } from './documents/closing';

/** Shows an empty chat of the given project, else of the selected one. */
export function beginNewChatIn(projectId = ProjectsStore.getState().selectedProjectId): void {
  if (!projectId) return;
  LayoutStore.getState().setRightOpen(true);
  ProjectsStore.getState().beginNewChat(projectId);
}

const projectOfFolder = () => FolderStore.getState().folder?.projectId ?? null;
const { toggleLeft, toggleRight, setRightOpen } = LayoutStore.getState();

/** What a person can have done anywhere in the workbench. */
export const WORKBENCH_COMMANDS = {
  toggleExplorer: { id: 'toggleExplorer', label: 'Explorer', keys: ['Mod+B'], run: toggleLeft },
  toggleChat: { id: 'toggleChat', label: 'Chat', keys: ['Mod+Alt+B'], run: toggleRight },
  newChat: {
    id: 'newChat',
    label: 'New chat',
    keys: ['Mod+N'],
    when: () => projectOfFolder() !== null,
    run() {
      beginNewChatIn(projectOfFolder());
      // A chat that was in view already does not ask for the focus again.
      requestAnimationFrame(focusMessageBox);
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
} as const satisfies Readonly<Record<string, Command>>;
