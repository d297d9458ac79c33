import type { EditorCommand } from '../editorTypes';

/** Commands whose ids the compiler knows, so that nobody asks for one that isn't there. */
export const commandList = <const Id extends string>(
  commands: readonly EditorCommand<Id>[],
): readonly EditorCommand<Id>[] => commands;
