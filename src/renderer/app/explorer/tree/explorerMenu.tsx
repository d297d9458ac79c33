import { FilePlus2, FolderOpen, FolderPlus, Link, ListTree, Pencil, Trash2 } from 'lucide-react';
import { NEW_FILE_GROUPS, NEW_FILE_TYPES } from '../../../../shared/newFileTypes';
import type { ExplorerEntry } from '../../../../shared/records/files';
import { FileIcon } from '../../../kit/fileIcons/FileIcon';
import type { MenuEntry } from '../../../kit/menus/MenuEntries';
import { copyWithNotice } from '../../../kit/notices/copyWithNotice';
import { relativePath } from '../../files/paths';
import { revealLabel, trashPlaceName } from '../../files/platformTexts';
import { showInFolder } from '../../files/showInFolder';
import { ExplorerStore } from '../state/ExplorerStore';
import { folderFor } from '../state/treeState';

/**
 * Returns the menu entries for new files, grouped by program. Without a `parent`, files are created at the
 * selection.
 */
export function newFileEntries(parent?: string): readonly MenuEntry[] {
  const { beginCreate } = ExplorerStore.getState();
  return NEW_FILE_GROUPS.flatMap(({ id, heading }, at): MenuEntry[] => [
    ...(at > 0 ? [{ kind: 'separator' } as const] : []),
    { kind: 'heading', label: heading },
    ...NEW_FILE_TYPES.filter(({ group }) => group === id).map(
      ({ id: template, label, ext }): MenuEntry => ({
        kind: 'item',
        label,
        icon: <FileIcon ext={ext} />,
        hint: `.${ext}`,
        onSelect: () => beginCreate({ kind: 'file', template, parent }),
      }),
    ),
  ]);
}

/** Returns the menu entries for an entry of the tree, or for the root if there is none. */
export function explorerMenuEntries(
  rootPath: string,
  entry: ExplorerEntry | null,
  trash: (path: string) => void,
): readonly MenuEntry[] {
  const { beginCreate, beginRename } = ExplorerStore.getState();
  const isMac = dolva.platform === 'darwin';
  const path = entry?.path ?? rootPath;
  const parent = entry ? folderFor(entry) : rootPath;

  const create: MenuEntry[] = [
    { kind: 'submenu', label: 'New file', icon: <FilePlus2 />, entries: newFileEntries(parent) },
    {
      kind: 'item',
      label: 'New folder',
      icon: <FolderPlus />,
      onSelect: () => beginCreate({ kind: 'folder', parent }),
    },
    { kind: 'separator' },
  ];
  const locate: MenuEntry[] = [
    {
      kind: 'item',
      label: revealLabel(),
      icon: <FolderOpen />,
      onSelect: () => showInFolder(path),
    },
    { kind: 'item', label: 'Copy path', icon: <Link />, onSelect: () => void copyWithNotice(path, 'Path') },
  ];
  if (!entry) return [...create, ...locate];
  return [
    ...create,
    {
      kind: 'item',
      label: 'Rename',
      icon: <Pencil />,
      hint: isMac ? '↩' : 'F2',
      onSelect: () => beginRename(path),
    },
    ...locate,
    {
      kind: 'item',
      label: 'Copy relative path',
      icon: <ListTree />,
      onSelect: () => void copyWithNotice(relativePath(rootPath, path), 'Relative path'),
    },
    { kind: 'separator' },
    {
      kind: 'item',
      label: `Move to ${trashPlaceName()}`,
      icon: <Trash2 />,
      hint: isMac ? '⌘⌫' : 'Del',
      danger: true,
      onSelect: () => trash(path),
    },
  ];
}
