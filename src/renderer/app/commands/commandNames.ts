import type { CommandCatalog } from '../../../shared/protocol/rest';
import type { UserCommand } from '../../../shared/records/commands';
import { USER_COMMAND_NAME_PATTERN } from '../../../shared/userCommands';
import { catalogHasCommand } from './commandCatalog';

/** Matches each slash command in a text, with its name as the first group. */
export const COMMAND_IN_TEXT = /(?<!\S)\/([a-z\d][a-z\d-]*)(?!\S)/g;

/** Turns a text into a command name: "Plan Élévation 2" becomes "plan-elevation-2". */
export function slugify(text: string): string {
  return text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+/, '')
    .slice(0, 40)
    .replace(/-+$/, '');
}

/** Returns the problem with a command name, or null. A command may keep its current name, `ownId`. */
export function validateCommandName(
  name: string,
  catalog: CommandCatalog | null,
  commands: readonly UserCommand[],
  ownId?: string | null,
): string | null {
  if (name === '') return 'Give the command a name.';
  if (!USER_COMMAND_NAME_PATTERN.test(name)) {
    return 'Use lower-case letters, digits and hyphens, starting with a letter or digit.';
  }
  if (catalogHasCommand(catalog, name)) return `Dolva already has a /${name} command.`;
  if (name !== ownId && commands.some(({ id }) => id === name)) return `You already have a /${name} command.`;
  return null;
}
