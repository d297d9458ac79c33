import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { ChatSummary } from '../../../../shared/protocol/rest';
import { useVisibleRows } from '../../../app/layout/useVisibleRows';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { SearchField } from '../../../kit/controls/SearchField';
import { PopoverContent } from '../../../kit/menus/Popover';
import { reportFailure } from '../../client/session/ChatClient';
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
      // Below the layer of dialogs, because a row opens one before it deletes a chat.
      className="z-110 flex max-h-[clamp(160px,var(--radix-popover-content-available-height,420px),420px)] w-80 max-w-[calc(100vw-16px)] flex-col overflow-hidden p-0"
      onKeyDown={walkThroughList}
      onCloseAutoFocus={(event) => {
        // The composer of a chat that was just shown keeps the focus.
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
  const choose = (chatId: string) => {
    ProjectsStore.getState().select(projectId, chatId);
    // A chat that wasn't visible before takes the focus itself.
    if (chatId === selectedId) focusMessageBox();
    onClose();
  };
  const found = chats.filter(({ name }) => matchesSearch(name, query));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the focused row may have been deleted or renamed.
  useEffect(() => {
    if (document.activeElement === document.body) search.current?.focus();
  }, [found.length]);
  useEffect(() => {
    // A colleague may have written chats since the project was opened. Without a response, the known chats
    // stay.
    ProjectsStore.getState().loadChats(projectId).catch(reportFailure);
  }, [projectId]);
  const { ref: box, first, end } = useVisibleRows(found.length, CHAT_ROW_HEIGHT);
  /**
   * Id of the chat whose row has the focus. The row is still rendered when it is scrolled out of view,
   * because its name may be half changed. So are the rows next to it, which the arrow keys lead to.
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

/** Moves the focus between the search field and the chats with the arrow keys. */
function walkThroughList(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  if (!step || event.nativeEvent.isComposing) return;
  const stops = [
    ...event.currentTarget.querySelectorAll<HTMLElement>('[data-slot=search-field], [data-slot=chat-row]'),
  ];
  // Other focused elements, such as a name that is being changed or the menu of a row, need these keys
  // themselves.
  const place = stops.findIndex((stop) => stop.matches(':focus'));
  if (place < 0) return;
  event.preventDefault();
  stops[place + step]?.focus();
}
