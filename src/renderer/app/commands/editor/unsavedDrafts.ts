import { createStore } from 'zustand/vanilla';
import type { UserCommand } from '../../../../shared/records/commands';
import { offerUndo } from '../../../kit/notices/offerUndo';
import { UiSettingsStore } from '../../settings/UiSettingsStore';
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

/** Counts the restored drafts, so that the settings show them. */
export const RestoredDrafts = createStore(() => ({ count: 0 }));

/** Opens the editor of a command again with a draft that was discarded. */
export function restoreDraft(command: UserCommand | undefined, draft: CommandDraft): void {
  const newer = unsavedDraft(command);
  drafts.set(command?.id, draft);
  RestoredDrafts.setState(({ count }) => ({ count: count + 1 }));
  UiSettingsStore.getState().openDialog({ kind: 'settings', section: 'commands' });
  if (newer) offerUndo('Replaced your newer changes', () => restoreDraft(command, newer));
}
