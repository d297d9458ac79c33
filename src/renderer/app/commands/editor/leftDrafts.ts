import type { UserCommand } from '../../../../shared/records/commands';
import { type CommandDraft, draftOf } from './commandDraft';

/** What stood in editors that went with their dialog, a click beside it being enough for that. */
const left = new Map<string | undefined, CommandDraft>();

/** Without a command, that of a new one. */
export const leftDraft = (command?: UserCommand): CommandDraft | undefined => left.get(command?.id);

export function keepDraft(command: UserCommand | undefined, draft: CommandDraft): void {
  const isChanged = JSON.stringify(draft) !== JSON.stringify(draftOf(command));
  if (isChanged) left.set(command?.id, draft);
  else left.delete(command?.id);
}

export const forgetDraft = (command: UserCommand | undefined): boolean => left.delete(command?.id);
