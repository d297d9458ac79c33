import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { ChatSummary } from '../../../../shared/protocol/rest';
import { cn } from '../../../kit/cn';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { formatRelativeTime } from '../../../kit/text/text';
import { ChatRowMenu } from './ChatRowMenu';
import { renameChat } from './chatActions';
import { RenameField } from './RenameField';
import { RunMark } from './RunMark';
import { TypedTitle } from './TypedTitle';

export const CHAT_ROW_HEIGHT = 28;

export interface ChatListRowProps {
  readonly chat: ChatSummary;
  /** Whether the chat is visible. */
  readonly active: boolean;
  onSelect(chatId: string): void;
}

export function ChatListRow({ chat, active, onSelect }: ChatListRowProps) {
  const { id, name, updated_at } = chat;
  const [renaming, setRenaming] = useState(false);
  const row = useRef<HTMLButtonElement>(null);

  if (renaming) {
    const rename = (text: string, byKey: boolean) => {
      // Rendered at once, so that the row exists when it gets the focus.
      flushSync(() => setRenaming(false));
      if (byKey) row.current?.focus();
      void renameChat(chat, text);
    };
    return <RenameField name={name} onDone={rename} />;
  }
  return (
    <>
      <button
        ref={row}
        type="button"
        data-slot="chat-row"
        aria-current={active || undefined}
        title={name}
        className={cn(
          'focus-inset flex h-row w-full items-center gap-2 rounded-md px-2 text-left hover:bg-hover active:bg-pressed',
          active && 'bg-selected hover:bg-selected',
        )}
        onClick={() => onSelect(id)}
      >
        <RunMark chatId={id} />
        <span {...contentLanguage} className="min-w-0 flex-1 truncate">
          <TypedTitle text={name} />
        </span>
        {/* The button of the menu appears in this place. */}
        <span className="shrink-0 text-ink-3 text-xs tabular-nums group-has-[[aria-haspopup]:is(:focus-visible,[data-state=open])]:opacity-0 group-hover:opacity-0">
          {formatRelativeTime(updated_at)}
        </span>
      </button>
      <ChatRowMenu chat={chat} onRename={() => setRenaming(true)} />
    </>
  );
}
