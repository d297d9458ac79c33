import { ArrowLeft, ChevronDown, PanelLeft, PanelRight } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { FolderStore } from '../app/folders/FolderStore';
import { LayoutStore } from '../app/layout/LayoutStore';
import { ProjectsStore } from '../app/projects/ProjectsStore';
import { ChatSessionStore } from '../chat/client/ChatSessionStore';
import { chordText } from '../kit/commands/command';
import { GlassButton } from '../kit/controls/GlassButton';
import { ToolbarIconButton, ToolbarSeparator } from '../kit/controls/toolbar';
import { ConfirmActionDialog } from '../kit/dialogs/ConfirmActionDialog';
import { DolvaLogo } from '../kit/logo/logo';
import { contentLanguage } from '../kit/text/contentLanguage';
import { WindowControls } from '../kit/window/WindowControls';
import { WORKBENCH_COMMANDS } from './commands';
import { closeProject } from './documents/closing';
import { HeaderButton } from './HeaderButton';
import { ProjectMenu } from './ProjectMenu';
import { ProjectMemberAvatars, ShareButton } from './ProjectPeople';
import { useWindowFrame } from './useWindowFrame';

export function WorkbenchHeader() {
  const folder = useStore(FolderStore, (state) => state.folder);
  const project = useStore(ProjectsStore, ({ projects }) =>
    projects.find(({ id }) => id === folder?.projectId),
  );
  const { leftOpen, rightOpen } = useStore(LayoutStore);
  const { headerControls, headerInset } = useWindowFrame(true);
  const { toggleExplorer, toggleChat } = WORKBENCH_COMMANDS;

  return (
    <header
      className="flex h-titlebar shrink-0 items-center gap-1 [app-region:drag] [&>*]:[app-region:no-drag]"
      style={{ paddingLeft: headerInset, paddingRight: headerControls ? 0 : 8 }}
    >
      {headerControls && (
        <>
          <DolvaLogo className="pl-1" markSize={18} wordClassName="text-base" />
          <ToolbarSeparator />
        </>
      )}
      <HeaderButton
        title={`${leftOpen ? 'Hide' : 'Show'} explorer (${chordText(toggleExplorer.keys[0])})`}
        active={leftOpen}
        onClick={toggleExplorer.run}
      >
        <PanelLeft />
      </HeaderButton>
      <BackToProjects projectId={folder?.projectId ?? null} />
      <ToolbarSeparator />
      <h1 {...contentLanguage} title={folder?.path} className="min-w-0 truncate px-1 font-medium">
        {folder?.name}
      </h1>
      {project && (
        <ProjectMenu
          project={project}
          trigger={
            <ToolbarIconButton aria-label="Project menu" className="size-6">
              <ChevronDown className="size-3.5" />
            </ToolbarIconButton>
          }
        />
      )}
      <span className="flex-1 self-stretch [app-region:drag]!" />
      {project && (
        <>
          <ProjectMemberAvatars projectId={project.id} />
          <ShareButton projectId={project.id} />
        </>
      )}
      <HeaderButton
        title={`${rightOpen ? 'Hide' : 'Show'} chat (${chordText(toggleChat.keys[0])})`}
        active={rightOpen}
        onClick={toggleChat.run}
      >
        <PanelRight />
      </HeaderButton>
      {headerControls && <WindowControls />}
    </header>
  );
}

function BackToProjects({ projectId }: { readonly projectId: string | null }) {
  const [asking, setAsking] = useState(false);

  function back() {
    const sessions = Object.values(ChatSessionStore.getState().sessions);
    const working = sessions.some((chat) => chat.projectId === projectId && chat.activeRunId !== null);
    if (projectId !== null && working) setAsking(true);
    else void closeProject();
  }

  return (
    <>
      <GlassButton
        size="xs"
        variant="ghost"
        title="Back to projects"
        aria-label="Back to projects"
        className="px-2"
        onClick={back}
      >
        <ArrowLeft />
        Projects
      </GlassButton>
      <ConfirmActionDialog
        open={asking}
        onOpenChange={setAsking}
        title="A run is still working"
        description="Going back to projects leaves it running in the background; its files keep going into this folder. Go back anyway?"
        confirmLabel="Go back"
        onConfirm={() => void closeProject()}
      />
    </>
  );
}
