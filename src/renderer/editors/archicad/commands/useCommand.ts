import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { useArchicad } from '../editorContext';
import type { EditorCommand } from '../editorTypes';
import { ArchicadUiPrefs } from '../uiPrefs';
import { type CommandState, commandContext, commandLabel, commandState } from './availability';
import { runCommand } from './table';

export interface OfferedCommand extends CommandState {
  readonly label: string;
  /** Whether the menu entry is checked or the button pressed. */
  readonly isOn: boolean;
  run(): void;
}

/** Returns the current state of a command for a button or menu entry. */
export function useCommand(command: EditorCommand): OfferedCommand {
  const editor = useArchicad();
  const appearance = useStore(
    editor.store,
    useShallow((state) => {
      const context = commandContext(state);
      return { ...commandState(command, context), label: commandLabel(command, context) };
    }),
  );
  return { ...appearance, isOn: useAnyOn([command]), run: () => runCommand(editor, command) };
}

export function useAnyOn(commands: readonly EditorCommand[]): boolean {
  const { store } = useArchicad();
  const isAnyOn = () => commands.some(({ isOn }) => isOn?.(store.getState()));
  const isOnHere = useStore(store, isAnyOn);
  // Some commands switch a preference that all editors share.
  const isOnEverywhere = useStore(ArchicadUiPrefs, isAnyOn);
  return isOnHere || isOnEverywhere;
}
