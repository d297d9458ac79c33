import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { UiSettingsStore } from '../../app/settings/UiSettingsStore';
import { pathMoved } from '../../app/tabs/EditorTabsStore';
import { provideChatFolders } from '../../app/tabs/fileSearch';
import { ChatSessionStore } from './ChatSessionStore';
import { chatFolders } from './chatFolders';
import { pageEnvironment } from './environment';
import { followJobs } from './JobsStore';
import { wireAgent } from './session/agent/wireAgent';
import { reportFailure } from './session/ChatClient';

let started = false;

/** Connects the chats to the core for as long as the page is open. Further calls have no effect. */
export function startAgentWiring(): void {
  if (started) return;
  started = true;
  provideChatFolders(chatFolders);
  wireAgent(ChatSessionStore, pageEnvironment);
  followJobs();
  pathMoved.on(ChatSessionStore.getState().followMovedFiles);
  window.addEventListener('focus', () => {
    const { selectedProjectId } = ProjectsStore.getState();
    if (selectedProjectId) ChatSessionStore.getState().checkAccess(selectedProjectId).catch(reportFailure);
  });
  UiSettingsStore.subscribe(({ autoApproved }, before) => {
    // The setting also applies to approvals that are already waiting in the project, even if the user changed it
    // in another window.
    if (autoApproved.some((id) => !before.autoApproved.includes(id))) {
      ChatSessionStore.getState().approvePendingApprovals();
    }
  });
}
