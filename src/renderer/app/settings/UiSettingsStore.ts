import { toast } from 'sonner';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { CommandNote } from '../../../shared/protocol/frames';
import { isTheme, type Theme } from '../../../shared/records/app';
import type { CommandFile } from '../../../shared/records/commands';
import type { ComputerState } from '../../../shared/records/tools';
import { attachFiles } from '../../../shared/userCommands';
import { onSignOut } from '../auth/resetAllStores';
import { coreErrorMessage } from '../backend/coreErrorMessage';
import { applyPageTheme, initialTheme } from '../theme/pageTheme';
import { editNote, noteText, readNotes } from './commandNotes';
import { type KeptValues, keptSettings } from './keptSettings';

/** Dialog of the page with its subject. */
export type PageDialog =
  /** Without a section, the settings open at the last visited one. */
  | { readonly kind: 'settings'; readonly section?: string }
  | { readonly kind: 'projectSettings'; readonly projectId: string }
  | { readonly kind: 'share'; readonly projectId: string };

export type ApprovalMode = 'ask' | 'auto';

const KEPT = keptSettings({
  theme: ['ui.theme', (stored) => (isTheme(stored) ? stored : initialTheme())],
  /** Ids of the projects with the mode `auto`. */
  autoApproved: ['ui.approvalMode', readIds],
  subagentsEnabled: ['ui.subagentsEnabled', (stored) => stored !== false],
  commandNotes: ['ui.commandNotes', readNotes],
});

export interface UiSettings extends KeptValues<typeof KEPT> {
  /** Latest state from the core. */
  readonly computer: ComputerState;
  /** Open dialogs, at most one of each kind. The last one is on top; the others keep their input. */
  readonly dialogs: readonly PageDialog[];

  hydrate(): Promise<void>;
  setTheme(theme: Theme): void;
  /**
   * With `auto`, the chat client accepts the approval requests of a project's chats without asking the user.
   * The mode belongs to the project, because the user may trust the files of one and not those of another.
   */
  approvalModeOf(projectId: string | null): ApprovalMode;
  setApprovalMode(projectId: string, mode: ApprovalMode): void;
  setSubagentsEnabled(enabled: boolean): void;
  setCommandText(commandId: string, text: string): void;
  /** Adds files and returns how many exceeded the limit. */
  addCommandFiles(commandId: string, files: readonly CommandFile[]): number;
  removeCommandFile(commandId: string, localPath: string): void;
  setComputer(computer: ComputerState): void;

  openDialog(dialog: PageDialog): void;
  closeDialog(kind: PageDialog['kind']): void;
}

export const UiSettingsStore = createStore<UiSettings>()((set, get) => {
  let notesBeingStored = 0;
  let following = false;

  /**
   * Shows an edit immediately and also applies it to the stored notes, because other windows change them too.
   */
  function changeNote(commandId: string, edit: (note: CommandNote) => CommandNote): void {
    set({ commandNotes: editNote(get().commandNotes, commandId, edit) });
    notesBeingStored++;
    KEPT.change('commandNotes', (notes) => editNote(notes, commandId, edit))
      .finally(() => notesBeingStored--)
      .then(
        // While a later edit is being saved, this response is stale.
        (commandNotes) => notesBeingStored === 0 && set({ commandNotes }),
        reportUnsaved('Your notes on commands'),
      );
  }

  return {
    ...KEPT.defaults(),
    computer: { active: false, kill_switch_armed: false, target_app: null },
    dialogs: [],

    async hydrate() {
      if (!following) {
        KEPT.follow((changed) => {
          // While edits of this window are being saved, their response will include the changes of other
          // windows.
          if (changed.commandNotes && notesBeingStored > 0) return;
          set(changed);
          if (changed.theme) applyPageTheme(changed.theme);
        });
      }
      following = true;
      const kept = await KEPT.load();
      applyPageTheme(kept.theme);
      set(kept);
    },

    setTheme(theme) {
      set({ theme });
      applyPageTheme(theme);
      KEPT.save('theme', theme);
    },
    approvalModeOf: (projectId) =>
      projectId !== null && get().autoApproved.includes(projectId) ? 'auto' : 'ask',
    setApprovalMode(projectId, mode) {
      const edit = (ids: readonly string[]) => [
        ...ids.filter((id) => id !== projectId),
        ...(mode === 'auto' ? [projectId] : []),
      ];
      set({ autoApproved: edit(get().autoApproved) });
      // The result includes the choices of other windows.
      KEPT.change('autoApproved', edit).then(
        (autoApproved) => set({ autoApproved }),
        reportUnsaved('Your choice for approvals'),
      );
    },
    setSubagentsEnabled(subagentsEnabled) {
      set({ subagentsEnabled });
      KEPT.save('subagentsEnabled', subagentsEnabled);
    },

    setCommandText: (commandId, text) => changeNote(commandId, (note) => ({ ...note, text: noteText(text) })),
    addCommandFiles(commandId, files) {
      const { leftOut } = attachFiles(get().commandNotes[commandId]?.files ?? [], files);
      changeNote(commandId, (note) => ({ ...note, files: attachFiles(note.files, files).files }));
      return leftOut;
    },
    removeCommandFile: (commandId, localPath) =>
      changeNote(commandId, (note) => ({
        ...note,
        files: note.files.filter((file) => file.local_path !== localPath),
      })),
    setComputer: (computer) => set({ computer }),

    openDialog: (dialog) => set(({ dialogs }) => ({ dialogs: [...without(dialogs, dialog.kind), dialog] })),
    closeDialog: (kind) => set(({ dialogs }) => ({ dialogs: without(dialogs, kind) })),
  };
});

// Open dialogs and the consent to "Approve automatically" belong to the user who signs out, not to the next one.
onSignOut('dialogs', () => {
  UiSettingsStore.setState({ dialogs: [], autoApproved: [] });
  KEPT.save('autoApproved', []);
});

function without(dialogs: readonly PageDialog[], kind: PageDialog['kind']): readonly PageDialog[] {
  return dialogs.filter((dialog) => dialog.kind !== kind);
}

/** Returns the open dialog of a kind, or undefined. */
export function usePageDialog<Kind extends PageDialog['kind']>(kind: Kind) {
  return useStore(UiSettingsStore, ({ dialogs }) =>
    dialogs.find((dialog): dialog is Extract<PageDialog, { readonly kind: Kind }> => dialog.kind === kind),
  );
}

function reportUnsaved(subject: string): (error: unknown) => void {
  return (error) => {
    // The fixed id shows only one message, even if saving fails repeatedly.
    toast.error(`${subject} could not be saved: ${coreErrorMessage(error)}`, { id: subject });
  };
}

function readIds(stored: unknown): readonly string[] {
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
}
