import { UiSettingsStore } from '../../app/settings/UiSettingsStore';
import { provideChatFolders } from '../../app/tabs/fileSearch';
import { ChatSessionStore } from './ChatSessionStore';
import { chatFolders } from './chatFolders';
import { neighbours } from './neighbours';
import { wireAgent } from './session/wireAgent';

let started = false;

/** Connects the chats with the core, for the life of the page; more calls do nothing. */
export function startAgentWiring(): void {
  if (started) return;
  started = true;
  provideChatFolders(chatFolders);
  wireAgent(ChatSessionStore, neighbours);
  UiSettingsStore.subscribe(({ approvalMode }, before) => {
    // Whichever window the user chose it in, they mean what waits for an answer now, too.
    if (approvalMode === 'auto' && before.approvalMode !== 'auto') {
      ChatSessionStore.getState().approvePendingApprovals();
    }
  });
}
