import type { RevitEditor } from '../editorTypes';

/** Takes back what was drawn last in a sketch or a stair; without one, the last change in Revit. */
export async function undoLast({ tools, edits }: Pick<RevitEditor, 'tools' | 'edits'>): Promise<void> {
  if (tools.pressed('place.undo') !== undefined) {
    tools.command('place.undo');
    return;
  }
  // The user wants to be rid of a wall that is half drawn, too.
  if (tools.active()?.anchor()) tools.escape();
  await edits.undo();
}
