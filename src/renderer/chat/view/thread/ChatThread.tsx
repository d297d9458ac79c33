import { ArrowDown } from 'lucide-react';
import { type ReactNode, type Ref, useImperativeHandle } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { cn } from '../../../kit/cn';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { DolvaMark } from '../../../kit/logo/logo';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { ErrorNote } from '../ErrorNote';
import { copyWithoutLook } from '../markdown/copyMarkup';
import { RunOfText } from '../markdown/RunOfText';
import { type TranscriptEntry, transcriptItems } from '../model/transcriptItems';
import { PieceBoundary } from '../PieceBoundary';
import { AssistantMessage } from './AssistantMessage';
import { RunAnnouncer } from './RunAnnouncer';
import { RunEntry } from './RunEntry';
import { threadSelector } from './selectors';
import { UserBubble } from './UserBubble';
import { useDeferredHistory } from './useDeferredHistory';
import { useHeldAnswer } from './useHeldAnswer';
import { useOneStop } from './useOneStop';
import { useThreadScroll } from './useThreadScroll';
import './thread.css';

export interface ChatThreadHandle {
  scrollToBottom(): void;
}

export interface ChatThreadProps {
  readonly ref?: Ref<ChatThreadHandle>;
  readonly chatId: string;
  readonly onScrolledChange?: (scrolled: boolean) => void;
}

/** Shows the conversation of a chat, from its first message to what the agent is doing now. */
export function ChatThread({ ref, chatId, onScrolledChange }: ChatThreadProps) {
  const session = useStore(ChatSessionStore, useShallow(threadSelector(chatId)));
  const historyLoaded = session?.messagesLoaded ?? false;
  const { scroller, content, pinned, scrollToBottom } = useThreadScroll({
    chatId,
    historyLoaded,
    onScrolledChange,
  });
  useOneStop(scroller, content);
  useImperativeHandle(ref, () => ({ scrollToBottom }));
  const entries = session ? transcriptItems(session) : [];
  const waiting = useDeferredHistory(entries.length, `${chatId} ${historyLoaded}`);
  const shown = entries.slice(waiting);
  const heldAnswer = useHeldAnswer(shown, scroller, content, pinned);
  return (
    <div className="relative min-h-0 flex-1 [container-type:size]">
      {/* biome-ignore lint/a11y/useSemanticElements: a section would be one landmark among many. */}
      <div
        ref={scroller}
        role="region"
        aria-label="Conversation"
        aria-description="Press Enter to reach the buttons of the last message, and Escape to return."
        // biome-ignore lint/a11y/noNoninteractiveTabindex: makes the thread scrollable by keyboard.
        tabIndex={0}
        className="focus-inset grid h-full grid-cols-1 content-start overflow-y-auto"
      >
        {/* A scrollbar takes its width from the right padding, so that the text lines up with the message box. */}
        <div
          ref={content}
          onCopy={copyWithoutLook}
          style={{ marginTop: heldAnswer.spaceAbove }}
          className="col-start-1 row-start-1 mx-auto flex w-full max-w-190 flex-col gap-5 self-end pt-4 pr-[calc(100%-100cqw+16px)] pb-8 pl-4"
        >
          {session?.error && <ErrorNote role="alert">{session.error}</ErrorNote>}
          {shown.map((entry, index) => (
            <div
              key={entry.key}
              className={cn('thread-entry group/entry', index < heldAnswer.index && 'is-before-held-answer')}
            >
              <RunOfText value={runOf(entry)}>
                <PieceBoundary of={entry}>
                  {entryView(entry, chatId, session?.projectId ?? null)}
                </PieceBoundary>
              </RunOfText>
            </div>
          ))}
        </div>
        {/* A minimum height of the thread itself would prevent the browser from keeping the answer in place. */}
        <div
          className="col-start-1 row-start-1 [overflow-anchor:none]"
          style={{ height: heldAnswer.minHeight }}
        />
      </div>
      {session?.loading && entries.length === 0 && (
        <div
          role="status"
          aria-label="Loading"
          className="absolute inset-0 grid place-items-center text-ink-3"
        >
          <DolvaMark size={38} draw />
        </div>
      )}
      <button
        type="button"
        aria-label="Scroll to bottom"
        title="Scroll to bottom"
        data-keeps-keyboard
        inert={pinned}
        className={cn(
          'absolute bottom-3 left-1/2 grid size-8 -translate-x-1/2 place-items-center rounded-full border border-line bg-raised text-ink-2 shadow-md transition-opacity hover:text-ink',
          pinned && 'opacity-0',
        )}
        onClick={scrollToBottom}
      >
        <ArrowDown className="size-4" />
      </button>
      <RunAnnouncer run={session?.runs[session.runOrder.at(-1) ?? '']} />
    </div>
  );
}

function runOf(entry: TranscriptEntry): string | null {
  if (entry.kind === 'run') return entry.run.id;
  return entry.kind === 'assistant' ? entry.message.run_id : null;
}

function entryView(entry: TranscriptEntry, chatId: string, projectId: string | null): ReactNode {
  switch (entry.kind) {
    case 'user':
      return <UserBubble message={entry.message} projectId={projectId} />;
    case 'assistant':
      return <AssistantMessage chatId={chatId} messageId={entry.message.id} content={entry.text} />;
    case 'draft':
      return <AssistantMessage chatId={chatId} messageId={null} content={entry.text} />;
    case 'run':
      return (
        <RunEntry
          chatId={chatId}
          run={entry.run}
          hasAnswer={entry.hasAnswer}
          collapsedAnswer={entry.collapsedAnswer}
        />
      );
    case 'pending':
      return (
        <div role="status" className="flex min-h-row items-center gap-2 text-base text-ink-3">
          <BusyRing className="size-3 border-[1.5px]" /> Starting…
        </div>
      );
  }
}
