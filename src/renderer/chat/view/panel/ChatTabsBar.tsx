import { Plus } from 'lucide-react';
import { cn } from '../../../kit/cn';
import { ToolbarIconButton } from '../../../kit/controls/toolbar';
import { ChatHistoryButton } from '../history/ChatHistoryButton';
import { ChatTabStrip } from './ChatTabStrip';
import { openNewChat } from './openNewChat';

export interface ChatTabsBarProps {
  readonly projectId: string | null;
  /** Whether the chat below is scrolled, so that its text passes under this bar. */
  readonly scrolled: boolean;
}

export function ChatTabsBar({ projectId, scrolled }: ChatTabsBarProps) {
  return (
    <div
      className={cn(
        'relative z-10 flex h-toolbar shrink-0 items-center gap-1 px-1.5',
        'after:pointer-events-none after:absolute after:inset-x-0 after:top-full after:h-4 after:bg-linear-to-b after:from-ink/8 after:to-transparent after:opacity-0 after:transition-opacity',
        scrolled && 'after:opacity-100',
      )}
    >
      {projectId ? (
        <ChatTabStrip projectId={projectId} />
      ) : (
        <span className="flex-1 px-2 font-medium text-ink-2">Dolva</span>
      )}
      <ToolbarIconButton
        aria-label="New chat"
        title="New chat"
        disabled={projectId === null}
        onClick={() => projectId && openNewChat(projectId)}
      >
        <Plus />
      </ToolbarIconButton>
      <ChatHistoryButton projectId={projectId} />
    </div>
  );
}
