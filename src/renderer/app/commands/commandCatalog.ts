import type { UserCommandPayload } from '../../../shared/protocol/frames';
import type { CommandCatalog } from '../../../shared/protocol/rest';
import type { UserCommand } from '../../../shared/records/commands';
import { AppInfoStore } from '../info/AppInfoStore';
import { existingFiles } from './existingFiles';
import { UserCommandsStore } from './UserCommandsStore';

export const MY_COMMANDS_CATEGORY = { id: 'mine', title: 'My commands' } as const;

export function catalogHasCommand(catalog: CommandCatalog | null, id: string): boolean {
  return catalog?.categories.some(({ items }) => items.some((item) => item.id === id)) ?? false;
}

/** Adds the user's commands as the last category. Leaves out those with the name of a built-in command. */
export function mergeCommandCatalog(
  catalog: CommandCatalog | null,
  commands: readonly UserCommand[],
): CommandCatalog | null {
  const items = commands
    .filter(({ id }) => !catalogHasCommand(catalog, id))
    .map(({ id, title, description, icon }) => ({
      id,
      title,
      description: description || 'Your command',
      icon,
    }));
  if (items.length === 0) return catalog;
  return { categories: [...(catalog?.categories ?? []), { ...MY_COMMANDS_CATEGORY, items }] };
}

export function findUserCommand(id: string): UserCommand | null {
  if (catalogHasCommand(AppInfoStore.getState().commands, id)) return null;
  return UserCommandsStore.getState().commands.find((command) => command.id === id) ?? null;
}

export function splitCommandIds(ids: readonly string[]): {
  readonly builtIn: readonly string[];
  readonly mine: readonly string[];
} {
  return {
    builtIn: ids.filter((id) => !findUserCommand(id)),
    mine: ids.filter((id) => findUserCommand(id)),
  };
}

/** Returns the ids of the user's own commands that are turned on in a chat. */
export function activeUserCommands(chatId: string): readonly string[] {
  return (UserCommandsStore.getState().active[chatId] ?? []).filter((id) => findUserCommand(id));
}

/** Returns the user's commands as they are sent to the agent, with only those files that still exist. */
export function userCommandPayloads(ids: readonly string[]): Promise<readonly UserCommandPayload[]> {
  const commands = ids.map(findUserCommand).filter((command) => command !== null);
  return Promise.all(
    commands.map(async ({ id, title, description, icon, text, files }) => {
      return { id, title, description, icon, text, files: await existingFiles(files) };
    }),
  );
}
