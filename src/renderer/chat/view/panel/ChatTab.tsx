import { X } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { useStore } from 'zustand';
import type { ChatTabEntry } from '../../../app/projects/chatTabs';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { cn } from '../../../kit/cn';
import { RunMark } from '../history/RunMark';

export interface ChatTabProps {
  readonly tab: ChatTabEntry;
  readonly projectId: string;
  readonly active: boolean;
  readonly closable: boolean;
}

export function ChatTab({ tab: { key, chatId }, projectId, active, closable }: ChatTabProps) {
  const name = useStore(
    ProjectsStore,
    (state) => state.chatsByProject[projectId]?.find((chat) => chat.id === chatId)?.name,
  );
  const title = name || 'New chat';
  const projects = ProjectsStore.getState();
  const close = () => projects.closeChatTab(key);
  const pressed = (event: KeyboardEvent<HTMLElement>) => {
    const move = { ArrowLeft: 'previousElementSibling', ArrowRight: 'nextElementSibling' } as const;
    if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
      const neighbour = event.currentTarget[move[event.key]];
      if (neighbour instanceof HTMLElement) {
        neighbour.click();
        neighbour.focus();
      }
    } else if (event.key === 'Delete' && closable) close();
  };
  return (
    <div
      role="tab"
      id={`chat-tab-${key}`}
      aria-controls={`chat-panel-${key}`}
      aria-selected={active}
      tabIndex={active ? 0 : -1}
      title={title}
      // Mark and close button stand in the margins, so that neither moves the title nor the next tab.
      className={cn(
        'group/tab focus-inset relative flex h-7 max-w-38 shrink-0 cursor-default items-center rounded-md pr-5 pl-4',
        active ? 'bg-selected text-ink' : 'text-ink-2 hover:bg-hover',
      )}
      onClick={() => projects.activateChatTab(key)}
      onAuxClick={(event) => event.button === 1 && closable && close()}
      onKeyDown={pressed}
    >
      <RunMark chatId={chatId} className="absolute left-[5px]" />
      <span className="truncate">{title}</span>
      {closable && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={`Close ${title}`}
          className={cn(
            'absolute right-0.5 grid h-5 w-4.5 place-items-center rounded-sm text-ink-3 hover:bg-hover hover:text-ink',
            !active && 'opacity-0 group-hover/tab:opacity-100',
          )}
          onClick={(event) => {
            event.stopPropagation();
            close();
          }}
        >
          <X className="size-3" />
        </button>
      )}
    </div>
  );
}
