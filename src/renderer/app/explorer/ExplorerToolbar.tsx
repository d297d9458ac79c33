import { ChevronsDownUp, FilePlus2, FolderPlus, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../../kit/cn';
import { Hint } from '../../kit/controls/Tooltip';
import { ToolbarIconButton } from '../../kit/controls/toolbar';
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '../../kit/menus/Menu';
import { MenuEntries } from '../../kit/menus/MenuEntries';
import { ExplorerStore } from './state/ExplorerStore';
import { newFileEntries } from './tree/explorerMenu';

/** Minimum time in ms for which the refresh icon spins, so that users notice it. */
const SPIN_MS = 400;

export function ExplorerToolbar({
  rootName,
  rootPath,
}: {
  readonly rootName: string;
  readonly rootPath: string;
}) {
  const [refreshing, setRefreshing] = useState(false);
  const { refreshAll, collapseAll, beginCreate } = ExplorerStore.getState();

  async function refresh() {
    setRefreshing(true);
    await Promise.all([refreshAll(), new Promise((resolve) => setTimeout(resolve, SPIN_MS))]);
    setRefreshing(false);
  }

  return (
    <div className="flex h-toolbar shrink-0 items-center pr-1.5 pl-3">
      <h2
        title={rootPath}
        className="min-w-0 flex-1 truncate font-medium text-ink-3 text-xs uppercase tracking-wide"
      >
        {rootName}
      </h2>
      <DropdownMenu modal={false}>
        <Hint content="New file" side="bottom">
          <DropdownMenuTrigger asChild>
            <ToolbarIconButton aria-label="New file">
              <FilePlus2 className="size-3.5" />
            </ToolbarIconButton>
          </DropdownMenuTrigger>
        </Hint>
        <DropdownMenuContent
          align="start"
          className="min-w-55"
          // The name field of the new file already has the focus.
          onCloseAutoFocus={(event) => ExplorerStore.getState().creating && event.preventDefault()}
        >
          <MenuEntries entries={newFileEntries()} />
        </DropdownMenuContent>
      </DropdownMenu>
      <Hint content="New folder" side="bottom">
        <ToolbarIconButton aria-label="New folder" onClick={() => beginCreate({ kind: 'folder' })}>
          <FolderPlus className="size-3.5" />
        </ToolbarIconButton>
      </Hint>
      <Hint content="Refresh" side="bottom">
        <ToolbarIconButton aria-label="Refresh" disabled={refreshing} onClick={() => void refresh()}>
          <RefreshCw className={cn('size-3.5', refreshing && 'animate-spin')} />
        </ToolbarIconButton>
      </Hint>
      <Hint content="Collapse all" side="bottom">
        <ToolbarIconButton aria-label="Collapse all" onClick={collapseAll}>
          <ChevronsDownUp className="size-3.5" />
        </ToolbarIconButton>
      </Hint>
    </div>
  );
}
