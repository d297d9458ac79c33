import { useEffect, useRef, useState } from 'react';
import { AuthStore } from '../../../app/auth/AuthStore';
import { FolderStore } from '../../../app/folders/FolderStore';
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
 * Opens the tabs that contained a draft when the project was closed. What was written in a chat or project that
 * is lost becomes a draft as well: another member has deleted it, or no longer shares it.
 */
export async function restoreNewChats(projectId: string): Promise<void> {
  const place = draftPlace(projectId);
  if (place === null) return;
  const { lostProjectId } = FolderStore.getState().folder ?? {};
  const lostPlace = lostProjectId === undefined ? null : draftPlace(lostProjectId);
  const lostMessages = lostPlace === null ? {} : await takeMessages(lostPlace);
  const chatIds = ProjectsStore.getState().chatsByProject[projectId]?.map(({ id }) => id);
  // The windows that open the other chats get what was written there.
  const messages = await takeMessages(place, chatIds);
  const { tabsProjectId, restoreDraftTab } = ProjectsStore.getState();
  if (tabsProjectId !== projectId) return;

  const restore = (tabKey: string, content: ComposerContent) => {
    restored.set(tabKey, content);
    restoreDraftTab(projectId, tabKey);
  };
  const adopt = (from: string, key: string, stored: unknown) => {
    const content = readAllUnsent(stored);
    const tabKey = key.startsWith('draft:') ? key : `draft:${key}`;
    keepMessage(place, tabKey, storedContent(content));
    keepMessage(from, key, null);
    restore(tabKey, content);
  };
  for (const [key, stored] of Object.entries(messages)) {
    if (key.startsWith('draft:')) restore(key, readContent(stored));
    // Without the list of chats, it isn't known which of them were deleted.
    else if (chatIds) adopt(place, key, stored);
  }
  if (lostPlace === null) return;
  for (const [key, stored] of Object.entries(lostMessages)) adopt(lostPlace, key, stored);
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
