import { createStore } from 'zustand/vanilla';
import type {
  UserCommandInput,
  UserCommandSaveAnswer,
  UserCommandsState,
} from '../../../shared/records/commands';

/** Copy of the user's own commands, which the core stores. */
export interface UserCommands extends UserCommandsState {
  hydrate(): Promise<void>;
  save(command: UserCommandInput, options?: UserCommandSaveOptions): Promise<UserCommandSaveAnswer>;
  remove(id: string): Promise<void>;
  setActive(chatId: string, ids: readonly string[]): Promise<void>;
}

type UserCommandSaveOptions = Parameters<typeof dolva.userCommands.save>[1];

export const UserCommandsStore = createStore<UserCommands>()((set) => {
  const take = ({ commands, active }: UserCommandsState) => set({ commands, active });
  let following = false;
  return {
    commands: [],
    active: {},

    async hydrate() {
      if (!following) dolva.userCommands.onChanged(take);
      following = true;
      await dolva.userCommands.get().then(take, () => {});
    },

    async save(command, options) {
      const answer = await dolva.userCommands.save(command, options);
      // If this fails, the command is saved nevertheless, and the core also pushes the change.
      if (answer.ok) await dolva.userCommands.get().then(take, () => {});
      return answer;
    },

    remove: async (id) => take(await dolva.userCommands.delete(id)),
    setActive: async (chatId, ids) => take(await dolva.userCommands.setActive(chatId, ids)),
  };
});
