import { type CommandId, commandOf } from '../commands/table';
import type { EditorCommand } from '../editorTypes';
import type { EditorIcon } from './icons/drawIcon';
import { GridsIcon, GuidesIcon } from './icons/editing';
import { type MenuEntry, menuOf, renamed } from './menuEntries';

/** Widths are in px. */
export type ToolbarItem =
  | { readonly kind: 'grip' | 'separator'; readonly width: number }
  | {
      readonly kind: 'button';
      readonly command: EditorCommand;
      readonly width: number;
      /** Whether the label is shown beside the icon. */
      readonly text?: boolean;
      /** Menu that opens with the arrow beside the button. */
      readonly more?: readonly MenuEntry[];
    }
  | {
      readonly kind: 'menu';
      readonly label: string;
      readonly icon?: EditorIcon;
      readonly width: number;
      readonly entries: readonly MenuEntry[];
    };

const guidesMenu = menuOf(
  renamed('view.snapGuides', 'Snap Guides and Points'),
  '-',
  'guides.half',
  'guides.divisions',
  'guides.percent',
  'guides.distance',
  'guides.bestDivision',
  renamed('options.snaps', 'Set Snap Point Values…'),
  '-',
  'guides.betweenNodes',
  'guides.betweenIntersections',
  'guides.alongElement',
  '-',
  'view.guideLines',
  '-',
  'std.guides',
  'guides.removeAll',
  'guides.erase',
  '-',
  'view.distanceGuides',
  '-',
  'guides.toRefLines',
  'guides.toEdges',
  '-',
  'guides.toNominal',
  'guides.toCenter',
);
const gridsMenu = menuOf('std.grids', renamed('view.gridSnapOptions', 'Grids & Background…'));
const groupsMenu = menuOf('edit.group', 'edit.ungroup', '-', 'edit.suspendGroups');
const dragMenu = menuOf('edit.drag', 'edit.dragCopy', 'edit.dragMultiple', 'edit.elevate');
const rotateMenu = menuOf(
  'edit.rotate',
  'edit.quickRotateCw',
  'edit.quickRotateCcw',
  '-',
  'edit.rotateCopy',
  'edit.rotateMultiple',
);
const mirrorMenu = menuOf('edit.mirror', 'edit.mirrorCopy');

/**
 * Returns a menu command with the toolbar's changes. Shortcuts are removed, because most toolbar buttons
 * don't show them.
 */
function toolbarCommand(id: CommandId, changes: Partial<Omit<EditorCommand, 'id'>> = {}): EditorCommand {
  const { keys, ...command } = commandOf(id);
  return { ...command, ...changes };
}

const button = (...command: Parameters<typeof toolbarCommand>): ToolbarItem => ({
  kind: 'button',
  command: toolbarCommand(...command),
  width: 30,
});
const named = (id: CommandId, width: number, more?: readonly MenuEntry[]): ToolbarItem => ({
  kind: 'button',
  command: toolbarCommand(id),
  width,
  text: true,
  ...(more && { more }),
});
const line = (width: number): ToolbarItem => ({ kind: 'separator', width });
const grip = (width: number): ToolbarItem => ({ kind: 'grip', width });
const menu = (
  label: string,
  width: number,
  entries: readonly MenuEntry[],
  icon?: EditorIcon,
): ToolbarItem => ({
  kind: 'menu',
  label,
  width,
  entries,
  ...(icon && { icon }),
});

export const standardToolbar: readonly ToolbarItem[] = [
  grip(8),
  button('view.fit'),
  line(11),
  button('edit.undo', { keys: ['Mod+Z'] }),
  button('edit.redo', { keys: ['Mod+Shift+Z'] }),
  line(12),
  button('edit.findSelect', { label: 'Find & Select' }),
  button('std.pickUp'),
  button('std.inject'),
  line(11),
  menu('Guides', 98, guidesMenu, GuidesIcon),
  menu('Grids', 89, gridsMenu, GridsIcon),
  named('std.measure', 87),
  button('edit.suspendGroups'),
  menu('Groups', 70, groupsMenu),
  line(11),
  button('edit.trim'),
  // On a plan, the tool asks for the elements after the line has been drawn.
  button('edit.split', { needsSelection: false, selectionIn: ['layout', 'other'] }),
  button('edit.adjust'),
  button('edit.intersect'),
  button('edit.fillet'),
  button('edit.resize'),
  button('design.trim'),
  grip(12),
  named('edit.drag', 68, dragMenu),
  named('edit.rotate', 77, rotateMenu),
  named('edit.mirror', 74, mirrorMenu),
  named('edit.multiply', 92),
];

/** Returns the toolbar as a menu, for items that don't fit. */
export function menuOfToolbar(items: readonly ToolbarItem[]): readonly MenuEntry[] {
  const entries = items.map((item): MenuEntry => {
    switch (item.kind) {
      case 'button':
        if (!item.more) return { kind: 'command', command: item.command };
        return { kind: 'submenu', label: item.command.label, entries: item.more };
      case 'menu':
        return { kind: 'submenu', label: item.label, entries: item.entries };
      default:
        return { kind: 'separator' };
    }
  });
  const isLine = (at: number) => entries[at]?.kind === 'separator';
  return entries.filter((_, at) => !isLine(at) || (at > 0 && !isLine(at - 1)));
}
