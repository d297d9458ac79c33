import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { useArchicad } from '../editorContext';
import type { EditorCommand } from '../editorTypes';
import { ArchicadUiPrefs } from '../uiPrefs';
import { type CommandState, commandContext, commandLabel, commandState } from './availability';
import { runCommand } from './table';

export interface OfferedCommand extends CommandState {
  readonly label: string;
  /** It has a check mark, or looks pressed. */
  readonly isOn: boolean;
  run(): void;
}

/** A command as it can be offered now, for a button or an entry of a menu. */
export function useCommand(command: EditorCommand): OfferedCommand {
  const editor = useArchicad();
  const look = useStore(
    editor.store,
    useShallow((state) => {
      const context = commandContext(state);
      return { ...commandState(command, context), label: commandLabel(command, context) };
    }),
  );
  return { ...look, isOn: useAnyOn([command]), run: () => runCommand(editor, command) };
}

export function useAnyOn(commands: readonly EditorCommand[]): boolean {
  const { store } = useArchicad();
  const isAnyOn = () => commands.some(({ isOn }) => isOn?.(store.getState()));
  const isOnHere = useStore(store, isAnyOn);
  // Some are set up for all editors together.
  const isOnEverywhere = useStore(ArchicadUiPrefs, isAnyOn);
  return isOnHere || isOnEverywhere;
}
