import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { isInDialog } from '../../workbench/isInDialog';
import { FolderStore } from '../folders/FolderStore';
import { AppInfoStore } from '../info/AppInfoStore';
import { ProjectsStore } from '../projects/ProjectsStore';
import { openDroppedFolder } from './droppedFolder';
import { NewProjectDialog } from './NewProjectDialog';
import { StartPageView } from './StartPageView';

export function StartPage({ launching }: { readonly launching: boolean }) {
  const { recents, missing, hydrated } = useStore(FolderStore);
  const projectsLoaded = useStore(ProjectsStore, (state) => state.loaded);
  const homeDir = useStore(AppInfoStore, (state) => state.info?.home_dir ?? '');
  const [creating, setCreating] = useState(false);
  const { hydrate, refreshMissing, seedRecents, openDialog, openPath, createNew, removeRecent } =
    FolderStore.getState();

  useEffect(() => {
    void hydrate();
    const onFocus = () => void refreshMissing();
    window.addEventListener('focus', onFocus);
    return () => window.removeEventListener('focus', onFocus);
  }, [hydrate, refreshMissing]);

  useEffect(() => {
    if (hydrated && projectsLoaded) void seedRecents();
  }, [hydrated, projectsLoaded, seedRecents]);

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const command = (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey;
      const key = event.key.toLowerCase();
      if (!command || (key !== 'o' && key !== 'n') || isInDialog(event)) return;
      event.preventDefault();
      if (key === 'o') void openDialog();
      else setCreating(true);
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [openDialog]);

  return (
    <main
      className="min-h-0 flex-1 overflow-y-auto"
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => {
        event.preventDefault();
        openDroppedFolder(event);
      }}
    >
      {dolvaShell.frame === 'page' && (
        <div aria-hidden="true" className="fixed inset-x-0 top-0 h-[57px] [app-region:drag]" />
      )}
      <StartPageView
        launching={launching}
        recents={recents.map((recent) => ({ ...recent, missing: missing[recent.path] === true }))}
        homeDir={homeDir}
        onOpenProject={() => void openDialog()}
        onCreateProject={() => setCreating(true)}
        onOpenRecent={(path) => void openPath(path)}
        onRemoveRecent={(path) => void removeRecent(path)}
      />
      <NewProjectDialog
        open={creating}
        onOpenChange={setCreating}
        onCreate={(templateId) => void createNew(templateId)}
      />
    </main>
  );
}
