import { chordText } from '../../../kit/commands/command';
import type { ScreenPoint } from '../../../plans/planTypes';
import { PopupMenu, type PopupMenuItem } from '../chrome/PopupMenu';
import { commandContext, commandState } from '../commands/availability';
import { type CommandId, commandOf, runCommand } from '../commands/table';
import { useArchicad, useArchicadSelector } from '../editorContext';

const WITH_SELECTION: readonly (CommandId | 'separator')[] = [
  'edit.elementSettings',
  'separator',
  'edit.cut',
  'edit.copy',
  'edit.paste',
  'separator',
  'edit.delete',
];
const WITHOUT: readonly (CommandId | 'separator')[] = [
  'edit.paste',
  'edit.selectAll',
  'separator',
  'view.fit',
];

export interface CanvasMenuProps {
  /** Position in the drawing. */
  readonly at: ScreenPoint;
  onClose(): void;
}

/** Context menu of the drawing, for the element that was right-clicked. */
export function CanvasMenu({ at, onClose }: CanvasMenuProps) {
  const editor = useArchicad();
  const context = useArchicadSelector(commandContext);
  const items = (context.selection > 0 ? WITH_SELECTION : WITHOUT).map((id): PopupMenuItem => {
    if (id === 'separator') return id;
    const command = commandOf(id);
    const { disabled, title } = commandState(command, context);
    const [key] = command.keys ?? [];
    return {
      id,
      label: command.label,
      disabled,
      ...(key && { shortcut: chordText(key) }),
      ...(disabled && { title }),
    };
  });
  return (
    <PopupMenu
      {...at}
      items={items}
      onChoose={(id) => runCommand(editor, commandOf(id as CommandId))}
      onClose={onClose}
    />
  );
}
