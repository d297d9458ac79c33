import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { CommandCatalog } from '../../../../shared/protocol/rest';
import type { UserCommand } from '../../../../shared/records/commands';
import { USER_COMMAND_LIMIT, USER_COMMANDS_FULL } from '../../../../shared/userCommands';
import { offerUndo } from '../../../kit/notices/offerUndo';
import { coreErrorMessage } from '../../backend/coreErrorMessage';
import { validateCommandName } from '../commandNames';
import { UserCommandsStore } from '../UserCommandsStore';
import { type CommandDraft, draftOf } from './commandDraft';
import { forgetDraft, keepDraft, restoreDraft, unsavedDraft } from './unsavedDrafts';

export interface CommandForm {
  readonly draft: CommandDraft;
  readonly change: Dispatch<SetStateAction<CommandDraft>>;
  readonly nameProblem: string | null;
  readonly textProblem: string | null;
  /** Reason why the command can't be saved, apart from problems in its fields. */
  readonly error: string | null;
  readonly isFull: boolean;
  readonly saving: boolean;
  save(): Promise<void>;
  /** Closes the editor and discards unsaved changes. */
  close(): void;
  /** Closes the editor like `close`, and offers to restore the unsaved changes. */
  cancel(): void;
}

/** Manages the form for a new or existing command, including validation. */
export function useCommandForm(
  command: UserCommand | undefined,
  catalog: CommandCatalog | null,
  onClose: () => void,
): CommandForm {
  const commands = useStore(UserCommandsStore, (state) => state.commands);
  const latestDraft = () => unsavedDraft(command) ?? draftOf(command);
  const [draft, change] = useState(latestDraft);
  const [shownCommand, setShownCommand] = useState(command);
  if (shownCommand !== command) {
    // The agent or another window has saved the command.
    setShownCommand(command);
    change(latestDraft);
  }
  const [tried, setTried] = useState(false);
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => keepDraft(command, draft), [command, draft]);
  const close = () => {
    forgetDraft(command);
    onClose();
  };

  const cancel = () => {
    const isChanged = unsavedDraft(command) !== undefined;
    close();
    if (isChanged) offerUndo('Closed without saving your changes', () => restoreDraft(command, draft));
  };

  // While saving, the command itself may already be in the list, and would count as a duplicate.
  const others = saving ? [] : commands;
  const nameProblem = validateCommandName(draft.name, catalog, others, command?.id);
  const isEmpty = draft.text.trim() === '' && draft.files.length === 0;
  const isFull = !command && others.length >= USER_COMMAND_LIMIT;

  async function save() {
    setTried(true);
    if (saving || nameProblem || isEmpty || isFull) return;
    setSaving(true);
    setError(null);
    try {
      const { name, title, description, icon, text, files } = draft;
      const answer = await UserCommandsStore.getState().save({
        id: name,
        title: title.trim() || name,
        description,
        icon,
        text,
        files,
        previous_id: command?.id,
      });
      if (answer.ok) close();
      else setError(answer.error);
    } catch (failure) {
      setError(coreErrorMessage(failure) || 'The command could not be saved.');
    } finally {
      setSaving(false);
    }
  }

  return {
    draft,
    change,
    nameProblem: tried || draft.nameTouched ? nameProblem : null,
    textProblem: tried && isEmpty ? 'Write what Dolva should do when this command is on.' : null,
    error: isFull ? USER_COMMANDS_FULL : error,
    isFull,
    saving,
    save,
    close,
    cancel,
  };
}
