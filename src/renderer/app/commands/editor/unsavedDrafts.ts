import type { UserCommand } from '../../../../shared/records/commands';
import { type CommandDraft, draftOf } from './commandDraft';

/** Drafts of editors that were closed without a decision, for example by a click outside the dialog. */
const drafts = new Map<string | undefined, CommandDraft>();

/** Returns the unsaved draft of a command, or of a new command if none is given. */
export const unsavedDraft = (command?: UserCommand): CommandDraft | undefined => drafts.get(command?.id);

export function keepDraft(command: UserCommand | undefined, draft: CommandDraft): void {
  const isChanged = JSON.stringify(draft) !== JSON.stringify(draftOf(command));
  if (isChanged) drafts.set(command?.id, draft);
  else drafts.delete(command?.id);
}

export const forgetDraft = (command: UserCommand | undefined): boolean => drafts.delete(command?.id);
