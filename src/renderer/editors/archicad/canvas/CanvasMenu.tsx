import type { ScreenPoint } from '../../../plans/planTypes';
import { MenuEntryList } from '../chrome/MenuEntryList';
import { menuOf } from '../chrome/menuEntries';
import { PopupMenu } from '../chrome/PopupMenu';
import { useArchicadSelector } from '../editorContext';

const WITH_SELECTION = menuOf(
  'edit.elementSettings',
  '-',
  'edit.cut',
  'edit.copy',
  'edit.paste',
  '-',
  'edit.delete',
);
const WITHOUT = menuOf('edit.paste', 'edit.selectAll', '-', 'view.fit');

export interface CanvasMenuProps {
  /** Position in the drawing. */
  readonly at: ScreenPoint;
  onClose(): void;
}

/** Context menu of the drawing, for the element that was right-clicked. */
export function CanvasMenu({ at, onClose }: CanvasMenuProps) {
  const hasSelection = useArchicadSelector(({ selected }) => selected.length > 0);
  return (
    <PopupMenu {...at} aria-label="Element menu" onClose={onClose}>
      <MenuEntryList entries={hasSelection ? WITH_SELECTION : WITHOUT} />
    </PopupMenu>
  );
}
