import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { toast } from 'sonner';
import type { ModelCatalog } from '../../../../shared/protocol/rest';
import { userErrorMessage } from '../../../app/backend/userErrorMessage';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { pathMoved } from '../../../app/tabs/EditorTabsStore';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { reportFailure } from '../../client/session/ChatClient';
import { pickedFileOf } from '../../client/session/composer/attachments';
import { withMovedFiles } from '../../client/session/composer/movedFiles';
import { type NewChatOptions, startNewChat } from '../../client/startNewChat';
import { type ComposerProps, hasContent } from '../composer/composerProps';
import { restoredDraft, useKeptDraft } from './newChatDrafts';
import { useDraftAttachments } from './useDraftAttachments';

/** Returns the initial choice for a new chat: the service's default mode, or its default model. */
export function defaultChatModel(catalog: ModelCatalog | null): NewChatOptions {
  const mode = catalog?.modes.find((option) => option.default) ?? catalog?.modes[0];
  if (mode) return { model: mode.id, reasoning_effort: 'auto' };
  return {
    model: catalog?.models.find((option) => option.default)?.id,
    reasoning_effort: catalog?.default_reasoning_effort,
  };
}

export interface NewChatDraft {
  readonly composer: ComposerProps;
  /** Starts the chat with this text instead of the draft. */
  readonly ask: (text: string) => void;
}

/** The draft of the message that starts a new chat. The chat is only created when it is sent. */
export function useNewChatDraft(projectId: string, tabKey: string): NewChatDraft {
  const [before] = useState(() => restoredDraft(tabKey));
  const [draft, setDraft] = useState(before.draft);
  const { attachments, add, remove, replace } = useDraftAttachments(before.attachments);
  const [tools, setTools] = useState(before.tools);
  const [commands, setCommands] = useState(before.commands);
  /** Null until the user chooses a model. */
  const [chosen, setChosen] = useState<NewChatOptions | null>(null);
  const [sending, setSending] = useState(false);
  const onLateTranscript = useKeptDraft(projectId, tabKey, { draft, attachments, commands, tools, sending });

  const latest = useRef({ draft, attachments });
  latest.current = { draft, attachments };

  const followMovedFiles = useEffectEvent((from: string, to: string) => {
    const moved = withMovedFiles({ text: draft, attachments }, from, to);
    if (!moved) return;
    replace(moved.attachments);
    setDraft(moved.text);
  });
  useEffect(() => pathMoved.on((from, to) => followMovedFiles(from, to)), []);

  const dirty = hasContent({ draft, attachments });
  useEffect(() => ProjectsStore.getState().setDraftDirty(tabKey, dirty), [tabKey, dirty]);

  const send = async (text = draft) => {
    if (sending || !hasContent({ draft: text, attachments })) return;
    setSending(true);
    try {
      const chatId = await startNewChat(
        projectId,
        chosen ?? defaultChatModel(AppInfoStore.getState().models),
      );
      const chats = ChatSessionStore.getState();
      chats.setTools(chatId, tools);
      chats.setCommands(chatId, commands);
      chats.setDraft(chatId, text);
      await chats.addAttachments(chatId, attachments.map(pickedFileOf));
      // Sending waits for the workspace. Otherwise the chat would first appear with the message still in its
      // message box. A failure is reported by `sendMessage`, which keeps the message in the new chat.
      await chats.ensureWorkspace(chatId).catch(() => null);
      ProjectsStore.getState().convertDraftTab(tabKey, chatId);
      void chats.sendMessage(chatId);
      // Creating the chat takes a while, and what the user has added meanwhile belongs to the next message.
      chats.setDraft(chatId, latest.current.draft);
      void chats.addAttachments(chatId, latest.current.attachments.map(pickedFileOf));
    } catch (error) {
      toast.error(userErrorMessage(error));
      setSending(false);
      // The user may have been removed from the project.
      ChatSessionStore.getState().checkAccess(projectId).catch(reportFailure);
    }
  };

  const composer: ComposerProps = {
    draft,
    attachments,
    tools,
    commands,
    model: chosen?.model ?? null,
    effort: chosen?.reasoning_effort ?? null,
    sending,
    running: false,
    onDraftChange: setDraft,
    onLateTranscript,
    onAddPaths: add,
    onRemoveAttachment: remove,
    onToolsChange: setTools,
    onModelChange: (model, reasoning_effort) => setChosen({ model, reasoning_effort }),
    onCommandsChange: setCommands,
    onSubmit: () => void send(),
    onCancel: () => undefined,
  };
  return { composer, ask: (text) => void send(text) };
}
