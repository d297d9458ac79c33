import { History } from 'lucide-react';
import { useState } from 'react';
import { ToolbarIconButton } from '../../../kit/controls/toolbar';
import { Popover, PopoverTrigger } from '../../../kit/menus/Popover';
import { ChatHistoryPopover } from './ChatHistoryPopover';

export interface ChatHistoryButtonProps {
  readonly projectId: string | null;
}

export function ChatHistoryButton({ projectId }: ChatHistoryButtonProps) {
  const [open, setOpen] = useState(false);
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <ToolbarIconButton
          aria-label="Chat history"
          title="Chat history"
          disabled={projectId === null}
          className="data-[state=open]:bg-pressed data-[state=open]:text-ink"
        >
          <History />
        </ToolbarIconButton>
      </PopoverTrigger>
      {projectId && <ChatHistoryPopover projectId={projectId} onClose={() => setOpen(false)} />}
    </Popover>
  );
}
