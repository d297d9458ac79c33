import type {
  UserCommandInput,
  UserCommandSaveAnswer,
  UserCommandsState,
} from '../../shared/records/commands';

/** The slash commands that the user made. */
export interface UserCommandServices {
  readUserCommands(): UserCommandsState;
  saveUserCommand(command: UserCommandInput, options: { readonly replace: boolean }): UserCommandSaveAnswer;
  deleteUserCommand(id: string): UserCommandsState;
  setActiveUserCommands(scope: string, ids: readonly string[]): UserCommandsState;
}

const NO_COMMANDS: UserCommandsState = { commands: [], active: {} };

export function standInUserCommands(): UserCommandServices {
  return {
    readUserCommands: () => NO_COMMANDS,
    saveUserCommand: () => ({
      ok: false,
      code: 'unavailable',
      error: 'Commands of your own are not available yet.',
    }),
    deleteUserCommand: () => NO_COMMANDS,
    setActiveUserCommands: () => NO_COMMANDS,
  };
}
