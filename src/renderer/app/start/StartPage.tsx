import { type DragEvent, type ReactNode, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { Command } from '../../kit/commands/command';
import { usePageCommands } from '../../kit/commands/keys';
import { droppedPaths } from '../files/droppedPaths';
import { kindOnDisk } from '../files/kindOnDisk';
import { FolderStore } from '../folders/FolderStore';
import { findProjectsElsewhere, projectsElsewhere } from '../folders/projectsElsewhere';
import { AppInfoStore } from '../info/AppInfoStore';
import { ProjectsStore } from '../projects/ProjectsStore';
import { NewProjectDialog } from './NewProjectDialog';
import { StartPageView } from './StartPageView';

interface StartActions {
  openDialog(): Promise<unknown>;
  create(): void;
}

const START_COMMANDS: readonly Command<StartActions>[] = [
  { id: 'openProject', label: 'Open project', keys: ['Mod+O'], run: ({ openDialog }) => void openDialog() },
  { id: 'createProject', label: 'Create new project', keys: ['Mod+N'], run: ({ create }) => create() },
];

export interface StartPageProps {
  readonly launching: boolean;
  /** Account menu, shown in the bottom left corner. */
  readonly account: ReactNode;
}

export function StartPage({ launching, account }: StartPageProps) {
  const { recents, missing, hydrated } = useStore(FolderStore);
  const { projects, details, chosenPaths, loaded: projectsLoaded } = useStore(ProjectsStore);
  const info = useStore(AppInfoStore, (state) => state.info);
  const [creating, setCreating] = useState(false);
  const { hydrate, refreshMissing, seedRecents, openDialog, openPath, createNew, removeRecent, locate } =
    FolderStore.getState();

  useEffect(() => {
    void hydrate();
    void findProjectsElsewhere();
    const onFocus = () => {
      void refreshMissing();
      void findProjectsElsewhere();
    };
    window.addEventListener('focus', onFocus);
    return () => window.removeEventListener('focus', onFocus);
  }, [hydrate, refreshMissing]);

  useEffect(() => {
    if (hydrated && projectsLoaded) void seedRecents();
  }, [hydrated, projectsLoaded, seedRecents]);

  usePageCommands(START_COMMANDS, { openDialog, create: () => setCreating(true) });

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
        loading={!hydrated}
        recents={recents.map((recent) => ({ ...recent, missing: missing[recent.path] === true }))}
        elsewhere={projectsElsewhere({ projects, details, chosenPaths }, recents, info?.machine_id)}
        homeDir={info?.home_dir ?? ''}
        onOpenProject={() => void openDialog()}
        onCreateProject={() => setCreating(true)}
        onOpenRecent={(path) => void openPath(path)}
        onRemoveRecent={(path) => void removeRecent(path)}
        onLocateRecent={(recent) => void locate(recent)}
        onChooseFolder={({ id, name }) => void locate({ path: '', name, projectId: id })}
      />
      {/* In narrow windows, this becomes a bar at the bottom, and the content scrolls behind it. */}
      <div className="fixed bottom-0 left-0 p-3 max-[1084px]:right-0 max-[1084px]:border-t max-[1084px]:bg-canvas max-[1084px]:py-1.5">
        <div className="w-50">{account}</div>
      </div>
      <NewProjectDialog
        open={creating}
        onOpenChange={setCreating}
        onCreate={(templateId) => void createNew(templateId)}
      />
    </main>
  );
}

/**
 * Opens a folder that was dropped on the page. Ignores dropped files, but not what can't be accessed: opening it
 * tells the user why.
 */
async function openDroppedFolder({ dataTransfer }: DragEvent): Promise<void> {
  const [path] = droppedPaths(dataTransfer);
  if (path === undefined) return;
  if ((await kindOnDisk(path)) !== 'file') await FolderStore.getState().openPath(path);
}
