import type { CommandFile, UserCommand } from '../../../../shared/records/commands';
import { DEFAULT_COMMAND_ICON } from '../../../../shared/userCommands';
import { slugify } from '../commandNames';

/** Unsaved content of the command editor. */
export interface CommandDraft {
  readonly title: string;
  readonly name: string;
  /** Whether the user has edited the name. After that, it no longer follows the title. */
  readonly nameTouched: boolean;
  readonly description: string;
  readonly icon: string;
  readonly text: string;
  readonly files: readonly CommandFile[];
}

const NEW: CommandDraft = {
  title: '',
  name: '',
  nameTouched: false,
  description: '',
  icon: DEFAULT_COMMAND_ICON,
  text: '',
  files: [],
};

export function draftOf(command: UserCommand | undefined): CommandDraft {
  if (!command) return NEW;
  const { id, title, description, icon, text, files } = command;
  return { title, name: id, nameTouched: true, description, icon, text, files };
}

export function typeTitle(draft: CommandDraft, title: string): CommandDraft {
  return { ...draft, title, name: draft.nameTouched ? draft.name : slugify(title) };
}

export function typeName(draft: CommandDraft, name: string): CommandDraft {
  return { ...draft, name: name.toLowerCase().replace(/\s+/g, '-'), nameTouched: true };
}
