import { createStore } from 'zustand/vanilla';
import type { UserCommand } from '../../../../shared/records/commands';
import { offerUndo } from '../../../kit/notices/offerUndo';
import { UiSettingsStore } from '../../settings/UiSettingsStore';
import { type CommandDraft, draftOf } from './commandDraft';

interface UnsavedDraft {
  readonly draft: CommandDraft;
  /** The saved command that the user has changed. */
  readonly saved: CommandDraft;
}

/** Drafts of editors that are open, or were closed without a decision, for example by a click outside the dialog. */
const drafts = new Map<string | undefined, UnsavedDraft>();

/**
 * Returns the unsaved draft of a command, or of a new command if none is given. The agent or another window may
 * have saved the command meanwhile, so fields that the user hasn't changed have their latest value.
 */
export function unsavedDraft(command?: UserCommand): CommandDraft | undefined {
  const unsaved = drafts.get(command?.id);
  if (!unsaved) return undefined;
  const { draft, saved } = unsaved;
  const latest = Object.entries(draftOf(command)).filter(([key]) => {
    const field = key as keyof CommandDraft;
    return isSame(draft[field], saved[field]);
  });
  return { ...draft, ...Object.fromEntries(latest) };
}

export function keepDraft(command: UserCommand | undefined, draft: CommandDraft): void {
  const saved = draftOf(command);
  if (isSame(draft, saved)) drafts.delete(command?.id);
  else drafts.set(command?.id, { draft, saved });
}

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

export const forgetDraft = (command: UserCommand | undefined): boolean => drafts.delete(command?.id);

/** Counts the restored drafts, so that the settings show them. */
export const RestoredDrafts = createStore(() => ({ count: 0 }));

/** Opens the editor of a command again with a draft that was discarded. */
export function restoreDraft(command: UserCommand | undefined, draft: CommandDraft): void {
  const newer = unsavedDraft(command);
  keepDraft(command, draft);
  RestoredDrafts.setState(({ count }) => ({ count: count + 1 }));
  UiSettingsStore.getState().openDialog({ kind: 'settings', section: 'commands' });
  if (newer) offerUndo('Replaced your newer changes', () => restoreDraft(command, newer));
}
