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
