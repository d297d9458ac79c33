import { X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { ChatTabEntry } from '../../../app/projects/chatTabs';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { cn } from '../../../kit/cn';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { isActiveRunStatus } from '../../client/runs';

export interface ChatTabProps {
  readonly tab: ChatTabEntry;
  readonly projectId: string;
  readonly active: boolean;
  readonly closable: boolean;
}

export function ChatTab({ tab: { key, chatId }, projectId, active, closable }: ChatTabProps) {
  const element = useRef<HTMLDivElement>(null);
  const name = useStore(
    ProjectsStore,
    (state) => state.chatsByProject[projectId]?.find((chat) => chat.id === chatId)?.name,
  );
  const running = useStore(ChatSessionStore, ({ sessions }) => {
    const session = chatId ? sessions[chatId] : undefined;
    const run = session?.activeRunId ? session.runs[session.activeRunId] : undefined;
    return run !== undefined && isActiveRunStatus(run.status);
  });
  useEffect(() => {
    if (active) element.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [active]);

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
      ref={element}
      role="tab"
      id={`chat-tab-${key}`}
      aria-controls={`chat-panel-${key}`}
      aria-selected={active}
      tabIndex={active ? 0 : -1}
      title={title}
      className={cn(
        'group/tab focus-inset flex h-7 min-w-0 max-w-38 shrink-0 cursor-default items-center gap-1.5 rounded-md pl-2.5',
        closable ? 'pr-1' : 'pr-2.5',
        active ? 'bg-selected text-ink' : 'text-ink-2 hover:bg-hover',
      )}
      onClick={() => projects.activateChatTab(key)}
      onAuxClick={(event) => event.button === 1 && closable && close()}
      onKeyDown={pressed}
    >
      {running && (
        <span
          role="img"
          aria-label="Running"
          className="size-1.5 shrink-0 animate-pulse rounded-full bg-accent"
        />
      )}
      <span className="truncate">{title}</span>
      {closable && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={`Close ${title}`}
          className={cn(
            'grid size-5 shrink-0 place-items-center rounded-sm text-ink-3 hover:bg-hover hover:text-ink',
            !active && 'opacity-0 group-hover/tab:opacity-100',
          )}
          onClick={(event) => {
            event.stopPropagation();
            close();
          }}
        >
          <X className="size-3.5" />
        </button>
      )}
    </div>
  );
}
