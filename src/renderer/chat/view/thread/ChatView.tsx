import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { FeedbackStore } from '../../../app/feedback/FeedbackStore';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { DropOverlay } from '../attachments/DropOverlay';
import { useChatDrop } from '../attachments/useChatDrop';
import { Composer } from '../composer/Composer';
import { messageHandlers } from '../composer/messageHandlers';
import { ChatInFront } from '../gates/ChatInFront';
import type { WorkingAgent } from '../model/liveActivity';
import { AppRatingPrompt } from './AppRatingPrompt';
import { ChatThread, type ChatThreadHandle } from './ChatThread';
import { ConnectionBanner } from './ConnectionBanner';
import { CutOffBanner } from './CutOffBanner';
import { JobsStrip } from './JobsStrip';
import { withFileNames } from './mentions';
import { composerSelector } from './selectors';
import { useChatChoices } from './useChatChoices';
import { useStopQuestion } from './useStopQuestion';

export interface ChatViewProps {
  readonly chatId: string;
  readonly projectId: string | null;
  /** Whether the tab of this chat is visible. */
  readonly active: boolean;
  readonly onScrolledChange?: (scrolled: boolean) => void;
}

export function ChatView({ chatId, projectId, active, onScrolledChange }: ChatViewProps) {
  useEffect(() => {
    const chats = ChatSessionStore.getState();
    void chats.openChat(chatId, projectId);
    return () => chats.leaveChat(chatId);
  }, [chatId, projectId]);
  useEffect(() => void FeedbackStore.getState().loadChat(chatId), [chatId]);
  const { dragging, handlers } = useChatDrop(messageHandlers(chatId).onAddPaths);
  const thread = useRef<ChatThreadHandle>(null);
  // The threads of all tabs together take seconds to draw, so each waits until the user opens its tab.
  const [wasActive, setWasActive] = useState(active);
  if (active && !wasActive) setWasActive(true);
  return (
    <div className="relative flex h-full min-h-0 flex-col" {...handlers}>
      {wasActive && (
        <ChatInFront value={active}>
          <ChatThread ref={thread} chatId={chatId} onScrolledChange={onScrolledChange} />
        </ChatInFront>
      )}
      <ChatComposer
        chatId={chatId}
        projectId={projectId}
        active={active}
        onSend={() => thread.current?.scrollToBottom()}
      />
      {dragging && <DropOverlay />}
    </div>
  );
}

interface ChatComposerProps extends Pick<ChatViewProps, 'chatId' | 'projectId' | 'active'> {
  /** Called when a message goes to the thread, which then scrolls to its end. */
  readonly onSend: () => void;
}

function ChatComposer({ chatId, projectId, active, onSend }: ChatComposerProps) {
  const state = useStore(ChatSessionStore, useShallow(composerSelector(chatId)));
  const workers = useMemo(() => JSON.parse(state.workersKey) as readonly WorkingAgent[], [state.workersKey]);
  const choices = useChatChoices(chatId, projectId);
  const [askToStop, stopQuestion] = useStopQuestion(chatId);
  const chats = ChatSessionStore.getState();
  const { cutOffRun } = state;
  return (
    <div className="mx-auto w-full max-w-190 px-3 pb-3">
      <ConnectionBanner
        status={state.socketStatus}
        reason={state.socketReason}
        resumeError={state.resumeError}
        onReconnect={() => chats.reconnectChat(chatId)}
      />
      <JobsStrip chatId={chatId} />
      {cutOffRun && !state.busy && (
        <CutOffBanner
          onContinue={() => void chats.continueRun(chatId)}
          onClose={() => chats.closeCutOff(chatId, cutOffRun)}
        />
      )}
      {!cutOffRun && <AppRatingPrompt allowed={state.hasAnswered && !state.busy} running={state.running} />}
      <Composer
        {...choices}
        {...messageHandlers(chatId)}
        draft={state.draft}
        attachments={state.attachments}
        tools={state.tools}
        commands={state.commands}
        sending={state.sending}
        running={state.running}
        answering={state.answering}
        autoFocus={active}
        workers={workers}
        queue={state.queue
          .filter(({ sent }) => !sent)
          .map(({ id, message, attachments }) => ({
            id,
            message: withFileNames(message, attachments),
            attachmentCount: attachments.length,
          }))}
        onSubmit={() => {
          if (!state.running) onSend();
          void chats.sendMessage(chatId);
        }}
        onCancel={() => askToStop(() => chats.cancelRun(chatId))}
        onRemoveQueued={(id) => chats.removeQueued(chatId, id)}
        onEditQueued={(id) => chats.editQueued(chatId, id)}
        onSteerQueued={(id) => askToStop(() => chats.steerQueued(chatId, id))}
      />
      {stopQuestion}
    </div>
  );
}
