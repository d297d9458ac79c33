import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { ChatSummary } from '../../../../shared/protocol/rest';
import { useVisibleRows } from '../../../app/layout/useVisibleRows';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { PopoverContent } from '../../../kit/Popover';
import { SearchField } from '../../../kit/SearchField';
import { focusMessageBox } from '../panel/focusMessageBox';
import { CHAT_ROW_HEIGHT, ChatListRow } from './ChatListRow';
import { matchesSearch } from './matchesSearch';

export interface ChatHistoryPopoverProps {
  readonly projectId: string;
  onClose(): void;
}

export function ChatHistoryPopover(props: ChatHistoryPopoverProps) {
  return (
    <PopoverContent
      aria-label="Chat history"
      align="end"
      sticky="always"
      sideOffset={6}
      // Below the layer of dialogs: a row asks in one before it deletes.
      className="z-110 flex max-h-[clamp(160px,var(--radix-popover-content-available-height,420px),420px)] w-80 max-w-[calc(100vw-16px)] flex-col overflow-hidden p-0"
      onKeyDown={walkThroughList}
      onCloseAutoFocus={(event) => {
        // A chat that comes into view takes the focus for its composer, and keeps it.
        if (document.activeElement !== document.body) event.preventDefault();
      }}
    >
      <ChatList {...props} />
    </PopoverContent>
  );
}

const NO_CHATS: readonly ChatSummary[] = [];

function ChatList({ projectId, onClose }: ChatHistoryPopoverProps) {
  const chats = useStore(ProjectsStore, (state) => state.chatsByProject[projectId] ?? NO_CHATS);
  const selectedId = useStore(ProjectsStore, (state) => state.selectedChatId);
  const [query, setQuery] = useState('');
  const search = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a deleted chat takes the focus along.
  useEffect(() => {
    if (document.activeElement === document.body) search.current?.focus();
  }, [chats.length]);
  const choose = (chatId: string) => {
    ProjectsStore.getState().select(projectId, chatId);
    // A chat that comes into view takes the focus by itself.
    if (chatId === selectedId) focusMessageBox();
    onClose();
  };
  const found = chats.filter(({ name }) => matchesSearch(name, query));
  const { ref: box, first, end } = useVisibleRows(found.length, CHAT_ROW_HEIGHT);
  /**
   * The chat whose row has the focus. When it is scrolled away, it stays drawn with a name half changed, and
   * with the rows to which the arrow keys lead.
   */
  const [heldId, hold] = useState<string | null>(null);
  const held = found.findIndex(({ id }) => id === heldId);
  const from = held < 0 ? first : Math.max(0, Math.min(first, held - 1));
  const caption = query.trim() ? 'Matches' : 'Chats';
  return (
    <>
      <div className="p-1.5">
        <SearchField ref={search} value={query} onChange={setQuery} placeholder="Search chats" />
      </div>
      <p className="px-3.5 pb-1 text-ink-3 text-xs">{caption}</p>
      {found.length === 0 ? (
        <p className="px-3.5 pt-0.5 pb-3 text-ink-2">
          {chats.length === 0 ? 'No chats yet.' : 'No chats match.'}
        </p>
      ) : (
        <div ref={box} className="min-h-0 overflow-y-auto px-1.5 pb-1.5">
          <ul
            aria-label={caption}
            style={{ height: found.length * CHAT_ROW_HEIGHT, paddingTop: from * CHAT_ROW_HEIGHT }}
          >
            {found.slice(from, Math.max(end, held + 2)).map((chat, offset) => (
              <li
                key={chat.id}
                aria-posinset={from + offset + 1}
                aria-setsize={found.length}
                className="group relative"
                onFocus={() => hold(chat.id)}
                onBlur={() => hold(null)}
              >
                <ChatListRow chat={chat} active={chat.id === selectedId} onSelect={choose} />
              </li>
            ))}
          </ul>
        </div>
      )}
    </>
  );
}

/** The arrow keys lead from the search field through the chats and back. */
function walkThroughList(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  if (!step || event.nativeEvent.isComposing) return;
  const stops = [
    ...event.currentTarget.querySelectorAll<HTMLElement>('[data-slot=search-field], [data-slot=chat-row]'),
  ];
  // What else has the focus, a name being changed or a row's menu, needs these keys itself.
  const place = stops.findIndex((stop) => stop.matches(':focus'));
  if (place < 0) return;
  event.preventDefault();
  stops[place + step]?.focus();
}
