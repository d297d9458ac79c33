import { useEffect } from 'react';
import { useStore } from 'zustand';
import { FeedbackDialog } from '../app/feedback/FeedbackDialog';
import { FeedbackStore } from '../app/feedback/FeedbackStore';
import { FolderStore } from '../app/folders/FolderStore';
import { AppInfoStore } from '../app/info/AppInfoStore';
import type { ShellLaunchStage } from '../app/launch/launchStage';
import { LayoutStore } from '../app/layout/LayoutStore';
import { ProjectSettingsDialog } from '../app/projects/dialogs/ProjectSettingsDialog';
import { ShareProjectDialog } from '../app/projects/dialogs/ShareProjectDialog';
import { ProjectMembersStore } from '../app/projects/ProjectMembersStore';
import { ProjectsStore } from '../app/projects/ProjectsStore';
import { StartPage } from '../app/start/StartPage';
import { startAgentWiring } from '../chat/client/agentWiring';
import { subscribeToolOutput } from '../chat/client/ToolOutputStore';
import { ComputerUsePill } from '../chat/view/computerUse/ComputerUsePill';
import { startModelLookBridge } from '../look/startModelLookBridge';
import { AccountMenu } from './AccountMenu';
import { ClosingDialog } from './documents/ClosingDialog';
import { getReadyForModels } from './documents/readyForModels';
import { TitleBar } from './TitleBar';
import { useWindowFrame } from './useWindowFrame';
import { WorkbenchLayout } from './WorkbenchLayout';

export interface AppShellProps {
  /** The stage of the launch screen. The app takes no input until it is revealed. */
  readonly launchStage?: ShellLaunchStage | undefined;
}

/** The window of a signed-in user: the start page, or the workbench of the open folder. */
export function AppShell({ launchStage }: AppShellProps) {
  const inWorkbench = useStore(FolderStore, (state) => state.phase === 'workbench');
  const projectId = useStore(ProjectsStore, (state) => state.selectedProjectId);
  const { titleBar } = useWindowFrame(inWorkbench);

  useEffect(() => {
    startAgentWiring();
    startModelLookBridge();
    subscribeToolOutput();
    const { loaded, load } = ProjectsStore.getState();
    // A restored session has already started to load the projects.
    if (!loaded) void load();
    void AppInfoStore.getState().refreshPermissions();
    void LayoutStore.getState().hydrate();
    void FeedbackStore.getState().hydrate();
  }, []);

  useEffect(getReadyForModels, []);

  useEffect(() => {
    if (projectId === null) return;
    const { details, loadProject } = ProjectsStore.getState();
    // When a folder is linked, its project is loaded before it is selected.
    if (!details[projectId]) void loadProject(projectId);
    // Without the members the header only lacks their avatars, so a failure isn't reported.
    ProjectMembersStore.getState()
      .load(projectId)
      .catch(() => undefined);
  }, [projectId]);

  return (
    <div
      inert={launchStage === 'entering'}
      data-launch-stage={launchStage}
      className="flex h-full flex-col bg-canvas"
    >
      {titleBar && <TitleBar />}
      {inWorkbench ? (
        <WorkbenchLayout />
      ) : (
        <StartPage launching={launchStage !== undefined} account={<AccountMenu />} />
      )}
      <ProjectSettingsDialog />
      <ShareProjectDialog />
      <FeedbackDialog />
      <ClosingDialog />
      <ComputerUsePill />
    </div>
  );
}
