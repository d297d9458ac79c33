import { fieldsOf } from '../../../shared/read';
import type {
  UserCommand,
  UserCommandInput,
  UserCommandSaveAnswer,
  UserCommandsState,
} from '../../../shared/records/commands';
import {
  USER_COMMAND_LIMIT,
  USER_COMMAND_TEXT_LIMIT,
  USER_COMMANDS_FULL,
} from '../../../shared/userCommands';
import type { SettingsStore } from '../../settings';
import type { MainWindows } from '../../windows';
import {
  commandName,
  knownActive,
  knownIds,
  normalizeUserCommand,
  normalizeUserCommands,
} from './normalizeUserCommands';

const KEY = 'commands.user';
const CHAT_LIMIT = 1_000;

/** Manages the slash commands that the user has created. */
export interface UserCommands {
  read(): UserCommandsState;
  save(command: UserCommandInput, options: { readonly replace: boolean }): UserCommandSaveAnswer;
  remove(id: string): UserCommandsState;
  setActive(scope: string, ids: readonly string[]): UserCommandsState;
}

export interface UserCommandFacts {
  readonly settings: Pick<SettingsStore, 'getSetting' | 'setSetting'>;
  readonly windows: Pick<MainWindows, 'mainWindows'>;
}

/**
 * Creates the store of the user's commands and of the chats in which they are active. Both stay on this
 * computer.
 */
export function createUserCommands({ settings, windows }: UserCommandFacts): UserCommands {
  const read = () => normalizeUserCommands(settings.getSetting(KEY));

  const writeUserCommands = (library: UserCommandsState): UserCommandsState => {
    settings.setSetting(KEY, library);
    for (const { page } of windows.mainWindows()) page.push('USER_COMMANDS_CHANGED', library);
    return library;
  };

  return {
    read,

    save(input, { replace }) {
      const now = new Date().toISOString();
      const fields: Readonly<Record<string, unknown>> = fieldsOf(input);
      const text = typeof fields.text === 'string' ? fields.text.trim() : '';
      const entered = normalizeUserCommand({ ...fields, text, created_at: now, updated_at: now });
      if (!entered) return refusals.name;
      if (text === '' && entered.files.length === 0) return refusals.empty;
      if (text.length > USER_COMMAND_TEXT_LIMIT) return refusals.length;

      const { commands, active } = read();
      const find = (id: string) => commands.find((command) => command.id === id);
      const previousId = commandName(fields.previous_id);
      const previous = find(previousId || entered.id);
      if (previousId && !previous) return refusals.gone(previousId);
      const taken = find(entered.id);
      if (taken && (taken !== previous || !(previousId || replace))) return refusals.taken(entered.id);
      if (!previous && commands.length >= USER_COMMAND_LIMIT) return refusals.full;

      const command: UserCommand = { ...entered, created_at: previous?.created_at ?? now };
      const changed = previous
        ? commands.map((old) => (old === previous ? command : old))
        : [...commands, command];
      writeUserCommands({
        commands: changed,
        active: knownActive(renamed(active, previous?.id, command.id), changed),
      });
      return { ok: true, command, created: !previous };
    },

    remove(id) {
      const library = read();
      const commands = library.commands.filter((command) => command.id !== id);
      if (commands.length === library.commands.length) return library;
      return writeUserCommands({ commands, active: knownActive(library.active, commands) });
    },

    setActive(chat, ids) {
      const library = read();
      const { [chat]: before = [], ...others } = library.active;
      const after = knownIds(ids, library.commands);
      if (chat === '' || after.join() === before.join()) return library;
      // The chat changed last is moved to the end, so that the oldest ones are removed first.
      const chats = Object.entries(after.length > 0 ? { ...others, [chat]: after } : others);
      return writeUserCommands({ ...library, active: Object.fromEntries(chats.slice(-CHAT_LIMIT)) });
    },
  };
}

function renamed(active: UserCommandsState['active'], from: string | undefined, to: string) {
  const rename = (id: string) => (id === from ? to : id);
  return Object.fromEntries(Object.entries(active).map(([chat, ids]) => [chat, ids.map(rename)]));
}

type Refusal = Extract<UserCommandSaveAnswer, { ok: false }>;

const refuse = (code: Refusal['code'], error: string): Refusal => ({ ok: false, code, error });

const refusals = {
  name: refuse(
    'invalid',
    'The name may use lower-case letters, digits and hyphens, starting with a letter or digit, up to 40 characters.',
  ),
  empty: refuse('invalid', 'Write the instructions the command gives Dolva.'),
  length: refuse('invalid', 'The instructions are longer than 20,000 characters.'),
  gone: (id: string) => refuse('not_found', `There is no command /${id} to change.`),
  taken: (id: string) => refuse('exists', `You already have a command /${id}.`),
  full: refuse('limit', USER_COMMANDS_FULL),
};
