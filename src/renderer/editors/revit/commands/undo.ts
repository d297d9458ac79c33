import type { RevitEditor } from '../editorTypes';

/** Undoes the last step of a sketch or stair if one is being drawn, otherwise the last change in Revit. */
export async function undoLast({ tools, edits }: Pick<RevitEditor, 'tools' | 'edits'>): Promise<void> {
  if (tools.pressed('place.undo') !== undefined) {
    tools.command('place.undo');
    return;
  }
  // Undo also cancels a line that is only half drawn.
  if (tools.active()?.anchor()) tools.escape();
  await edits.undo();
}
