import { useEffect, useState } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { cn } from '../../../kit/cn';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { Spinner } from '../../../kit/loading/Spinner';
import { useHasLasted } from '../../../kit/useHasLasted';
import { lostNoticeId } from '../../client/session/lostProject';
import { ProjectIndexPanel, useProjectIndex } from '../indexing/ProjectIndexPanel';
import { PieceBoundary } from '../PieceBoundary';
import { ChatView } from '../thread/ChatView';
import { ChatTabsBar } from './ChatTabsBar';
import { NewChatTab } from './NewChatTab';
import { restoreNewChats } from './newChats';

export interface ChatSidebarProps {
  /** Null while the open folder is not linked to a project. */
  readonly projectId: string | null;
  /** Only set while the folder is being linked. */
  readonly onRetryBind?: () => void;
}

/**
 * Shows the chats of the open project in tabs. Chats in the background stay mounted, so that their runs
 * continue.
 */
export function ChatSidebar({ projectId, onRetryBind }: ChatSidebarProps) {
  const tabs = useStore(ProjectsStore, (state) => state.chatTabs);
  const activeKey = useStore(ProjectsStore, (state) => state.activeTabKey);
  const indexPanel = useProjectIndex(projectId);
  const [scrolled, setScrolled] = useState<Readonly<Record<string, boolean>>>({});

  // biome-ignore lint/correctness/useExhaustiveDependencies: a project without tabs gets a new one.
  useEffect(() => {
    if (projectId) ProjectsStore.getState().ensureChatTabs(projectId);
  }, [projectId, tabs.length]);
  useEffect(() => {
    if (!projectId) return;
    toast.dismiss(lostNoticeId(projectId));
    void restoreNewChats(projectId);
    // Another window was closed, and may have left a new chat with a draft.
    return dolva.unsent.onLeft(async () => {
      const isCurrent = await ProjectsStore.getState()
        .loadChats(projectId)
        .catch(() => null);
      if (isCurrent) await restoreNewChats(projectId);
    });
  }, [projectId]);

  return (
    <div data-chat-sidebar className="flex h-full min-h-0 flex-col">
      <ChatTabsBar projectId={projectId} scrolled={activeKey !== null && scrolled[activeKey] === true} />
      <div className="relative min-h-0 flex-1">
        {projectId === null && onRetryBind && <Linking onRetry={onRetryBind} />}
        {projectId !== null &&
          tabs.map(({ key, chatId }) => {
            const active = key === activeKey && indexPanel === null;
            return (
              <div
                key={key}
                role="tabpanel"
                id={`chat-panel-${key}`}
                aria-labelledby={`chat-tab-${key}`}
                inert={!active}
                aria-hidden={!active}
                // Hidden chats keep their size, and so their scroll position.
                className={cn('absolute inset-0', !active && 'invisible')}
              >
                <PieceBoundary of={chatId}>
                  {chatId ? (
                    <ChatView
                      chatId={chatId}
                      projectId={projectId}
                      active={active}
                      onScrolledChange={(value) => setScrolled((all) => ({ ...all, [key]: value }))}
                    />
                  ) : (
                    <NewChatTab projectId={projectId} tabKey={key} active={active} />
                  )}
                </PieceBoundary>
              </div>
            );
          })}
        {projectId !== null && indexPanel && <ProjectIndexPanel projectId={projectId} panel={indexPanel} />}
      </div>
    </div>
  );
}

/** Time in ms after which linking a folder takes unusually long. */
const LONG_LINKING_MS = 3000;

function Linking({ onRetry }: { readonly onRetry: () => void }) {
  const isLong = useHasLasted(true, LONG_LINKING_MS);
  return (
    // Appears after a delay, because most folders are linked faster than this can be read.
    <div className="flex h-full animate-fade-in flex-col items-center justify-center gap-3 text-ink-2 [animation-delay:300ms] [animation-fill-mode:backwards]">
      <Spinner />
      <p>Linking to Dolva…</p>
      {/* Hidden instead of removed, so that the text above doesn't move. */}
      <GlassButton size="sm" className={cn(!isLong && 'invisible')} onClick={onRetry}>
        Retry
      </GlassButton>
    </div>
  );
}
