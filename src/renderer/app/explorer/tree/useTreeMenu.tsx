import { type ReactNode, type RefObject, useCallback, useState } from 'react';
import type { ExplorerEntry } from '../../../../shared/records/files';
import { ContextMenu, type ContextMenuProps } from '../../../kit/menus/ContextMenu';
import { explorerMenuEntries } from './explorerMenu';

export interface TreeMenu {
  /** Opens the menu for an entry, or for the root if null, at a point in the window. */
  openMenu(entry: ExplorerEntry | null, x: number, y: number): void;
  readonly menu: ReactNode;
}

export function useTreeMenu(
  tree: RefObject<HTMLElement | null>,
  rootPath: string,
  trash: (path: string) => void,
): TreeMenu {
  const [open, setOpen] = useState<Omit<ContextMenuProps, 'onClose'> | null>(null);
  const close = useCallback(
    (isDone: boolean) => {
      setOpen(null);
      if (isDone) tree.current?.focus({ preventScroll: true });
    },
    [tree],
  );
  return {
    openMenu: (entry, x, y) => setOpen({ x, y, entries: explorerMenuEntries(rootPath, entry, trash) }),
    menu: open && <ContextMenu {...open} onClose={close} />,
  };
}
