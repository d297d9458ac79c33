import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { AuthStore } from '../../../app/auth/AuthStore';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { DolvaMark } from '../../../kit/logo/logo';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import type { NewChatOptions } from '../../client/startNewChat';
import { DropOverlay } from '../attachments/DropOverlay';
import { useChatDrop } from '../attachments/useChatDrop';
import { Composer } from '../composer/Composer';
import { hasContent } from '../composer/composerProps';
import { messageHandlers } from '../composer/messageHandlers';
import { composerSelector } from '../thread/selectors';
import { defaultChatModel, discardIfClosed, sendFirstMessage } from './newChats';
import { PlainRequests } from './PlainRequests';

export interface NewChatTabProps {
  readonly projectId: string;
  readonly tabKey: string;
  readonly active: boolean;
}

export function greeting(fullName: string | null | undefined): string {
  const first = fullName?.trim().split(/\s+/)[0];
  return first ? `What are we building, ${first}?` : 'What are we building?';
}

/**
 * A tab for a new chat, whose session has the key of the tab as its id. The service creates the chat when the first
 * message is sent.
 */
export function NewChatTab({ projectId, tabKey, active }: NewChatTabProps) {
  useEffect(() => {
    void ChatSessionStore.getState().openChat(tabKey, projectId);
    return () => discardIfClosed(tabKey, projectId);
  }, [tabKey, projectId]);
  const name = useStore(AuthStore, (state) => state.user?.full_name);
  const { draft, attachments, tools, commands, sending } = useStore(
    ChatSessionStore,
    useShallow(composerSelector(tabKey)),
  );
  /** Null until the user chooses a model. */
  const [chosen, setChosen] = useState<NewChatOptions | null>(null);
  const isWritten = hasContent({ draft, attachments });
  useEffect(() => ProjectsStore.getState().setDraftDirty(tabKey, isWritten), [tabKey, isWritten]);
  const handlers = messageHandlers(tabKey);
  const drop = useChatDrop(handlers.onAddPaths);
  const send = () =>
    void sendFirstMessage(tabKey, projectId, chosen ?? defaultChatModel(AppInfoStore.getState().models));
  return (
    <div className="relative h-full overflow-y-auto" {...drop.handlers}>
      <div className="mx-auto flex min-h-full max-w-190 flex-col justify-center px-3 pb-[12%]">
        <div className="mb-6 flex flex-col items-center gap-3 px-3 text-center">
          <DolvaMark size={34} draw />
          <h2 className="text-balance font-medium text-xl">{greeting(name)}</h2>
        </div>
        <Composer
          {...handlers}
          draft={draft}
          attachments={attachments}
          tools={tools}
          commands={commands}
          model={chosen?.model ?? null}
          effort={chosen?.reasoning_effort ?? null}
          sending={sending}
          running={false}
          autoFocus={active}
          onModelChange={(model, reasoning_effort) => setChosen({ model, reasoning_effort })}
          onSubmit={send}
          onCancel={() => undefined}
        />
        {!isWritten && (
          <PlainRequests
            projectId={projectId}
            disabled={sending}
            onAsk={(request) => {
              handlers.onDraftChange(request);
              send();
            }}
          />
        )}
      </div>
      {drop.dragging && <DropOverlay />}
    </div>
  );
}
