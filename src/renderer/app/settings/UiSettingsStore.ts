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
  /** With `auto`, the chat client accepts the service's approval requests without asking the user. */
  approvalMode: ['ui.approvalMode', (stored): ApprovalMode => (stored === 'auto' ? 'auto' : 'ask')],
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
  setApprovalMode(mode: ApprovalMode): void;
  setSubagentsEnabled(enabled: boolean): void;
  setCommandText(commandId: string, text: string): void;
  /** Adds files and returns how many exceeded the limit. */
  addCommandFiles(commandId: string, files: readonly CommandFile[]): number;
  removeCommandFile(commandId: string, localPath: string): void;
  setComputer(computer: ComputerState): void;

  openDialog(dialog: PageDialog): void;
  closeDialog(kind: PageDialog['kind']): void;
  closeDialogs(): void;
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
        reportUnsaved,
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
    setApprovalMode(approvalMode) {
      set({ approvalMode });
      KEPT.save('approvalMode', approvalMode);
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
    closeDialogs: () => set({ dialogs: [] }),
  };
});

// The dialogs belong to the user and their projects, so they must not stay open for the next user.
onSignOut('dialogs', () => UiSettingsStore.getState().closeDialogs());

function without(dialogs: readonly PageDialog[], kind: PageDialog['kind']): readonly PageDialog[] {
  return dialogs.filter((dialog) => dialog.kind !== kind);
}

/** Returns the open dialog of a kind, or undefined. */
export function usePageDialog<Kind extends PageDialog['kind']>(kind: Kind) {
  return useStore(UiSettingsStore, ({ dialogs }) =>
    dialogs.find((dialog): dialog is Extract<PageDialog, { readonly kind: Kind }> => dialog.kind === kind),
  );
}

function reportUnsaved(error: unknown): void {
  // The fixed id shows only one message, even if saving fails repeatedly.
  toast.error(`Your notes on commands could not be saved: ${coreErrorMessage(error)}`, {
    id: 'command notes',
  });
}
