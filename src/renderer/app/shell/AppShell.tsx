import { useEffect } from 'react';
import { useStore } from 'zustand';
import { startAgentWiring } from '../../chat/client/agentWiring';
import { subscribeToolOutput } from '../../chat/client/ToolOutputStore';
import { ComputerUsePill } from '../computerUse/ComputerUsePill';
import { FeedbackDialog } from '../feedback/FeedbackDialog';
import { FeedbackStore } from '../feedback/FeedbackStore';
import { FolderStore } from '../folders/FolderStore';
import { AppInfoStore } from '../info/AppInfoStore';
import type { ShellLaunchStage } from '../launch/launchStage';
import { LayoutStore } from '../layout/LayoutStore';
import { ProjectSettingsDialog } from '../projects/dialogs/ProjectSettingsDialog';
import { ShareProjectDialog } from '../projects/dialogs/ShareProjectDialog';
import { ProjectMembersStore } from '../projects/ProjectMembersStore';
import { ProjectsStore } from '../projects/ProjectsStore';
import { StartPage } from '../start/StartPage';
import { TitleBar } from './TitleBar';
import { useWindowFrame } from './useWindowFrame';
import { WorkbenchLayout } from './WorkbenchLayout';

export interface AppShellProps {
  /** How far the launch has got; it takes all input until it is over. */
  readonly launchStage?: ShellLaunchStage | undefined;
}

/** The window of a signed-in user: the start page, or the workbench of the open folder. */
export function AppShell({ launchStage }: AppShellProps) {
  const inWorkbench = useStore(FolderStore, (state) => state.phase === 'workbench');
  const projectId = useStore(ProjectsStore, (state) => state.selectedProjectId);
  const { titleBar } = useWindowFrame(inWorkbench);

  useEffect(() => {
    startAgentWiring();
    subscribeToolOutput();
    const { loaded, load } = ProjectsStore.getState();
    // A session from an earlier launch has begun with it.
    if (!loaded) void load();
    void AppInfoStore.getState().refreshPermissions();
    void LayoutStore.getState().hydrate();
    void FeedbackStore.getState().hydrate();
  }, []);

  useEffect(() => {
    if (projectId === null) return;
    const { details, loadProject } = ProjectsStore.getState();
    // A folder's binding reads its project before it selects it.
    if (!details[projectId]) void loadProject(projectId);
    // Without them the header shows no faces, which is no reason to speak up.
    ProjectMembersStore.getState()
      .load(projectId)
      .catch(() => undefined);
  }, [projectId]);

  return (
    <div
      inert={launchStage !== undefined}
      data-launch-stage={launchStage}
      className="flex h-full flex-col bg-canvas"
    >
      {titleBar && <TitleBar />}
      {inWorkbench ? <WorkbenchLayout /> : <StartPage launching={launchStage !== undefined} />}
      <ProjectSettingsDialog />
      <ShareProjectDialog />
      <FeedbackDialog />
      <ComputerUsePill />
    </div>
  );
}
