import { Copy, Ellipsis, PencilLine, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { ChatSummary } from '../../../../shared/protocol/rest';
import { trashPlaceName } from '../../../app/files/platformTexts';
import { ConfirmActionDialog } from '../../../kit/dialogs/ConfirmActionDialog';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../../../kit/menus/Menu';
import { copyChatId, removeChat } from './chatActions';

export interface ChatRowMenuProps {
  readonly chat: ChatSummary;
  onRename(): void;
}

export function ChatRowMenu({ chat, onRename }: ChatRowMenuProps) {
  const [deleting, setDeleting] = useState(false);
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger
          aria-label="Chat actions"
          className="absolute top-1 right-1 grid size-5 place-items-center rounded-sm text-ink-3 opacity-0 hover:bg-hover hover:text-ink focus-visible:opacity-100 group-hover:opacity-100 data-[state=open]:bg-pressed data-[state=open]:text-ink data-[state=open]:opacity-100"
        >
          <Ellipsis className="size-3.5" />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="w-44">
          <DropdownMenuItem onSelect={onRename}>
            <PencilLine />
            Rename
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => void copyChatId(chat)}>
            <Copy />
            Copy chat ID
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem variant="destructive" onSelect={() => setDeleting(true)}>
            <Trash2 />
            Delete chat
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <ConfirmActionDialog
        open={deleting}
        onOpenChange={setDeleting}
        title="Delete this chat?"
        description={`“${chat.name}” and its runs will be removed permanently. Its files on this computer go to the ${trashPlaceName()}.`}
        confirmLabel="Delete"
        destructive
        onConfirm={() => removeChat(chat)}
      />
    </>
  );
}
