import type { EditorCommand } from '../editorTypes';

/** Preserves the ids as literal types, so that a reference to a missing command doesn't compile. */
export const commandList = <const Id extends string>(
  commands: readonly EditorCommand<Id>[],
): readonly EditorCommand<Id>[] => commands;
