import { useStore } from 'zustand';
import { activeUserCommands, findUserCommand } from '../../../app/commands/commandCatalog';
import { UserCommandsStore } from '../../../app/commands/UserCommandsStore';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import { reportFailure } from '../../client/session/ChatClient';
import { unique } from '../../client/session/sessionRecords';
import type { ComposerProps } from '../composer/composerProps';

type ChatChoices = Pick<
  ComposerProps,
  'model' | 'effort' | 'activeCommands' | 'onModelChange' | 'onRemoveActiveCommand'
>;

const NO_COMMANDS: readonly string[] = [];

/** Returns the model, effort and commands that apply to the whole chat. */
export function useChatChoices(chatId: string, projectId: string | null): ChatChoices {
  const chat = useStore(ProjectsStore, ({ chatsByProject }) =>
    chatsByProject[projectId ?? '']?.find(({ id }) => id === chatId),
  );
  // Subscribes to the two stores that `activeUserCommands` reads.
  useStore(UserCommandsStore);
  useStore(AppInfoStore, (state) => state.commands);
  const builtIn = chat?.commands ?? NO_COMMANDS;
  const own = activeUserCommands(chatId);
  const chats = ChatSessionStore.getState();
  return {
    model: chat?.model ?? null,
    effort: chat?.reasoning_effort ?? null,
    activeCommands: unique([...builtIn, ...own]),
    onModelChange: (model, effort) => void chats.setChatModel(chatId, model, effort),
    onRemoveActiveCommand(id) {
      const without = (ids: readonly string[]) => ids.filter((active) => active !== id);
      if (findUserCommand(id)) {
        UserCommandsStore.getState().setActive(chatId, without(own)).catch(reportFailure);
      } else {
        void chats.setChatCommands(chatId, without(builtIn));
      }
    },
  };
}
