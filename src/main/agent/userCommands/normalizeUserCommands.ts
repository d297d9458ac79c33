import { isRecord } from '../../../shared/isRecord';
import { fieldsOf } from '../../../shared/read';
import type { UserCommand, UserCommandsState } from '../../../shared/records/commands';
import {
  cleanCommandText,
  DEFAULT_COMMAND_ICON,
  readCommandFiles,
  USER_COMMAND_DESCRIPTION_LIMIT,
  USER_COMMAND_LIMIT,
  USER_COMMAND_NAME_PATTERN,
  USER_COMMAND_TEXT_LIMIT,
  USER_COMMAND_TITLE_LIMIT,
} from '../../../shared/userCommands';

type ActiveCommands = UserCommandsState['active'];

export function commandName(value: unknown): string {
  return typeof value === 'string' ? value.trim().toLowerCase() : '';
}

/** Returns a valid command, or null if the name is invalid. */
export function normalizeUserCommand(value: unknown): UserCommand | null {
  if (!isRecord(value)) return null;
  const id = commandName(value.id);
  if (!USER_COMMAND_NAME_PATTERN.test(id)) return null;
  return {
    id,
    title: cleanCommandText(value.title, USER_COMMAND_TITLE_LIMIT) || id,
    description: cleanCommandText(value.description, USER_COMMAND_DESCRIPTION_LIMIT),
    icon:
      typeof value.icon === 'string' && /^[A-Za-z0-9]{1,40}$/.test(value.icon)
        ? value.icon
        : DEFAULT_COMMAND_ICON,
    text: typeof value.text === 'string' ? value.text.slice(0, USER_COMMAND_TEXT_LIMIT) : '',
    files: readCommandFiles(value.files),
    created_at: timeOf(value.created_at),
    updated_at: timeOf(value.updated_at),
  };
}

/** Returns a valid list of commands, whatever the settings file contains. */
export function normalizeUserCommands(value: unknown): UserCommandsState {
  if (!isRecord(value)) return { commands: [], active: {} };
  const kept = new Map<string, UserCommand>();
  for (const entry of Array.isArray(value.commands) ? value.commands : []) {
    if (kept.size === USER_COMMAND_LIMIT) break;
    const command = normalizeUserCommand(entry);
    if (command && !kept.has(command.id)) kept.set(command.id, command);
  }
  const commands = [...kept.values()];
  return { commands, active: knownActive(fieldsOf(value.active), commands) };
}

/** Returns the ids that belong to a command, without duplicates. */
export function knownIds(ids: readonly unknown[], commands: readonly UserCommand[]): readonly string[] {
  const known = new Set<unknown>(commands.map(({ id }) => id));
  return [...new Set(ids)].filter((id): id is string => known.has(id));
}

/** Removes ids that don't belong to a command, and chats without active commands. */
export function knownActive(
  active: Readonly<Record<string, unknown>>,
  commands: readonly UserCommand[],
): ActiveCommands {
  return Object.fromEntries(
    Object.entries(active)
      .map(([chat, ids]) => [chat, Array.isArray(ids) ? knownIds(ids, commands) : []] as const)
      .filter(([, ids]) => ids.length > 0),
  );
}

function timeOf(value: unknown): string {
  return typeof value === 'string' && value ? value : '1970-01-01T00:00:00.000Z';
}
