import { useEffect, useRef, useState } from 'react';
import { AuthStore } from '../../../app/auth/AuthStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { offerUndo } from '../../../kit/notices/offerUndo';
import { EMPTY_COMPOSER } from '../../client/session/sessionRecords';
import type { ComposerContent } from '../../client/sessionTypes';
import { keepMessage, messagesKey, takeMessages } from '../../client/unsent/keptMessages';
import { readAllUnsent, readContent, storedContent } from '../../client/unsent/storedMessage';
import { hasContent } from '../composer/composerProps';
import { withTranscript } from '../voice/useDictation';

/** Drafts for chats that don't exist yet, keyed by their tabs. */
const restored = new Map<string, ComposerContent>();

const draftPlace = (projectId: string) => {
  const userId = AuthStore.getState().user?.id;
  return userId ? messagesKey(userId, projectId) : null;
};

/**
 * Opens the tabs that contained a draft when the project was closed. What was written in a chat that another
 * member has deleted since becomes a draft as well.
 */
export async function restoreNewChats(projectId: string): Promise<void> {
  const place = draftPlace(projectId);
  const messages = place === null ? {} : await takeMessages(place);
  const { tabsProjectId, restoreDraftTab, chatsByProject } = ProjectsStore.getState();
  if (place === null || tabsProjectId !== projectId) return;
  const isDeleted = (chatId: string) => chatsByProject[projectId]?.every(({ id }) => id !== chatId);
  for (const [key, stored] of Object.entries(messages)) {
    const isDraft = key.startsWith('draft:');
    if (!isDraft && !isDeleted(key)) continue;
    const content = isDraft ? readContent(stored) : readAllUnsent(stored);
    const tabKey = isDraft ? key : `draft:${key}`;
    restored.set(tabKey, content);
    if (!isDraft) {
      keepMessage(place, tabKey, storedContent(content));
      keepMessage(place, key, null);
    }
    restoreDraftTab(projectId, tabKey);
  }
}

export function restoredDraft(tabKey: string): ComposerContent {
  return restored.get(tabKey) ?? EMPTY_COMPOSER;
}

/**
 * Stores the draft of a tab until the tab is closed. Switching to another project doesn't delete it. Returns a
 * function that adds a transcript to the stored draft after that.
 */
export function useKeptDraft(
  projectId: string,
  tabKey: string,
  { sending, ...content }: ComposerContent & { readonly sending: boolean },
): (transcript: string) => void {
  const [place] = useState(() => draftPlace(projectId));
  const { draft, attachments, commands, tools } = content;
  useEffect(() => {
    if (place === null) return;
    const kept = { draft, attachments, commands, tools };
    keepMessage(place, tabKey, hasContent(kept) ? storedContent(kept) : null);
  }, [place, tabKey, draft, attachments, commands, tools]);
  const latest = useRef({ content, sending });
  latest.current = { content, sending };
  const isClosed = () => {
    const { tabsProjectId, chatTabs } = ProjectsStore.getState();
    return tabsProjectId === projectId && !chatTabs.some(({ key }) => key === tabKey);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: `isClosed` only depends on the ids.
  useEffect(
    () => () => {
      if (place === null || !isClosed()) return;
      keepMessage(place, tabKey, null);
      if (!latest.current.sending && hasContent(latest.current.content)) {
        offerToRestore(place, projectId, tabKey, latest.current.content);
      }
    },
    [place, projectId, tabKey],
  );
  return (transcript) => {
    if (place === null || isClosed()) return;
    const { content: last } = latest.current;
    const kept = { ...last, draft: withTranscript(last.draft, transcript) };
    keepMessage(place, tabKey, storedContent(kept));
  };
}

/** Offers to restore a draft, because tabs are easily closed by mistake. */
function offerToRestore(place: string, projectId: string, tabKey: string, content: ComposerContent): void {
  const restore = () => {
    restored.set(tabKey, content);
    keepMessage(place, tabKey, storedContent(content));
    const { tabsProjectId, restoreDraftTab, activateChatTab } = ProjectsStore.getState();
    if (tabsProjectId !== projectId) return;
    restoreDraftTab(projectId, tabKey);
    activateChatTab(tabKey);
  };
  offerUndo('Closed a chat with an unsent message', restore);
}
