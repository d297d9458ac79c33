import { useEffect } from 'react';
import { useStore } from 'zustand';
import { ExplorerTree } from '../app/explorer/ExplorerTree';
import { watchExplorerChanges } from '../app/explorer/state/watchExplorerChanges';
import { FolderStore } from '../app/folders/FolderStore';
import { reopenReturnedFolder } from '../app/folders/reopenReturnedFolder';
import { openFileTab } from '../app/tabs/documents';
import { watchOpenFiles } from '../app/tabs/watchOpenFiles';
import { UpdateBanner } from '../app/updates/UpdateBanner';
import { ChatSidebar } from '../chat/view/panel/ChatSidebar';
import { listenInPage, usePageCommands } from '../kit/commands/keys';
import { AccountMenu } from './AccountMenu';
import { WORKBENCH_COMMANDS } from './commands';
import { DocumentTabHost } from './documents/DocumentTabHost';
import { FolderBanner } from './FolderBanner';
import { typeToChat } from './panes';
import { SidePane } from './SidePane';
import { WorkbenchHeader } from './WorkbenchHeader';

const SHORTCUTS = Object.values(WORKBENCH_COMMANDS);

const bindAgain = () => void FolderStore.getState().bind();

const openFromExplorer = (path: string) => openFileTab(path, { takesKeyboard: true });

export function WorkbenchLayout() {
  const folder = useStore(FolderStore, (state) => state.folder);
  usePageCommands(SHORTCUTS, undefined);
  useEffect(() => listenInPage(typeToChat), []);
  useEffect(watchExplorerChanges, []);
  useEffect(watchOpenFiles, []);
  useEffect(reopenReturnedFolder, []);

  if (!folder) return null;
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <WorkbenchHeader />
      <FolderBanner />
      <div className="flex min-h-0 flex-1 border-t">
        <SidePane side="left" label="Explorer">
          <ExplorerTree
            key={folder.key}
            rootPath={folder.path}
            rootName={folder.name}
            onOpenFile={openFromExplorer}
          />
          <footer className="border-t p-1.5">
            <UpdateBanner placement="explorer" />
            <AccountMenu />
          </footer>
        </SidePane>
        <main className="flex min-w-0 flex-1 bg-surface">
          <DocumentTabHost />
        </main>
        <SidePane side="right" label="Chat">
          <ChatSidebar
            projectId={folder.projectId}
            // A failure has its own banner with a button.
            onRetryBind={folder.status === 'binding' ? bindAgain : undefined}
          />
        </SidePane>
      </div>
    </div>
  );
}
