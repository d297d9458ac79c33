import { X } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { useStore } from 'zustand';
import type { ChatTabEntry } from '../../../app/projects/chatTabs';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { cn } from '../../../kit/cn';
import { moveBetweenTabs } from '../../../kit/controls/tabKeys';
import { LongName } from '../../../kit/text/LongName';
import { RunMark } from '../history/RunMark';

/** Number of characters that fit into the narrowest tab. */
const SHORT_TITLE = 16;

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
    const next = moveBetweenTabs(event);
    if (next) {
      next.click();
      // The message box of a chat that was just shown requests the focus.
      requestAnimationFrame(() => next.focus());
    } else if (event.key === 'Delete' && closable) close();
  };
  return (
    <div
      role="presentation"
      className={cn(
        'group/tab relative flex max-w-full rounded-md',
        title.length > SHORT_TITLE ? 'min-w-38' : 'shrink-0',
        active ? 'bg-selected text-ink' : 'text-ink-2 hover:bg-hover',
      )}
      onAuxClick={(event) => event.button === 1 && closable && close()}
    >
      <div
        role="tab"
        id={`chat-tab-${key}`}
        aria-controls={`chat-panel-${key}`}
        aria-selected={active}
        tabIndex={active ? 0 : -1}
        // The mark and the close button are in the padding, so that they move neither the title nor the next
        // tab.
        className="focus-inset flex h-7 min-w-0 cursor-default items-center rounded-md pr-5 pl-4"
        onClick={() => projects.activateChatTab(key)}
        onKeyDown={pressed}
      >
        <RunMark chatId={chatId} className="absolute left-[5px]" />
        {/* Not on the tab itself, because screen readers would read the title twice. */}
        <span title={title} className="min-w-0">
          <LongName name={title} tail={/\s\S{1,3}$/.exec(title)?.[0].length ?? 0} />
        </span>
      </div>
      {closable && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={`Close ${title}`}
          className={cn(
            'absolute top-1 right-0.5 grid h-5 w-4.5 place-items-center rounded-sm text-ink-3 hover:bg-hover hover:text-ink',
            !active && 'opacity-0 group-hover/tab:opacity-100',
          )}
          onClick={close}
        >
          <X className="size-3" />
        </button>
      )}
    </div>
  );
}
