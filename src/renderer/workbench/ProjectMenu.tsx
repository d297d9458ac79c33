import { LogOut, MessageSquarePlus, ScanSearch, Settings2, Share2, Trash2 } from 'lucide-react';
import { type ReactElement, useState } from 'react';
import { useStore } from 'zustand';
import type { ProjectSummary } from '../../shared/protocol/rest';
import { reporting } from '../app/backend/reporting';
import { trashPlaceName } from '../app/files/platformTexts';
import { leaveProject } from '../app/projects/leaveProject';
import { ProjectMembersStore, teammateName } from '../app/projects/ProjectMembersStore';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { deleteProject, othersAtWork } from '../chat/client/deletion';
import { indexProjectModels, useCanIndex } from '../chat/view/indexing/indexProjectModels';
import { openNewChat } from '../chat/view/panel/openNewChat';
import { ConfirmActionDialog } from '../kit/dialogs/ConfirmActionDialog';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../kit/menus/Menu';

export interface ProjectMenuProps {
  readonly project: ProjectSummary;
  readonly trigger: ReactElement;
  readonly align?: 'start' | 'center' | 'end';
}

export function ProjectMenu({ project: { id, name, role }, trigger, align = 'start' }: ProjectMenuProps) {
  const [confirming, setConfirming] = useState(false);
  const [busyUsers, setBusyUsers] = useState<readonly string[]>([]);
  const people = useStore(ProjectMembersStore, (state) => state.people);
  const canIndex = useCanIndex(id);
  const isMember = role === 'member';
  const { openDialog } = UiSettingsStore.getState();
  const confirmRemoval = () => {
    setBusyUsers([]);
    setConfirming(true);
    // Without a response, the question stays as it is.
    if (!isMember) othersAtWork(id).then(setBusyUsers, () => {});
  };
  const names = busyUsers.map((user) => teammateName(people, user));
  const work = names.length > 0 ? `The agent is at work here for ${names.join(', ')}. ` : '';

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>{trigger}</DropdownMenuTrigger>
        <DropdownMenuContent align={align} className="min-w-50">
          <DropdownMenuItem onSelect={() => openNewChat(id)}>
            <MessageSquarePlus />
            New chat
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => openDialog({ kind: 'share', projectId: id })}>
            <Share2 />
            Share…
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => openDialog({ kind: 'projectSettings', projectId: id })}>
            <Settings2 />
            Project settings
          </DropdownMenuItem>
          {canIndex && (
            <DropdownMenuItem onSelect={() => void indexProjectModels(id)}>
              <ScanSearch />
              Index this project’s models
            </DropdownMenuItem>
          )}
          <DropdownMenuSeparator />
          <DropdownMenuItem variant="destructive" onSelect={confirmRemoval}>
            {isMember ? <LogOut /> : <Trash2 />}
            {isMember ? 'Leave project' : 'Delete project'}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      {isMember ? (
        <ConfirmActionDialog
          open={confirming}
          onOpenChange={setConfirming}
          title="Leave this project?"
          description={`You will no longer see “${name}” or its chats.`}
          confirmLabel="Leave"
          destructive
          onConfirm={() => reporting(leaveProject(id))}
        />
      ) : (
        <ConfirmActionDialog
          open={confirming}
          onOpenChange={setConfirming}
          title="Delete this project?"
          description={`${work}“${name}”, all of its chats, runs and uploaded context will be removed permanently for everyone on it. The chats’ files on this computer go to the ${trashPlaceName()}, and your own stay where they are.`}
          confirmLabel="Delete"
          destructive
          onConfirm={() => reporting(deleteProject(id))}
        />
      )}
    </>
  );
}
