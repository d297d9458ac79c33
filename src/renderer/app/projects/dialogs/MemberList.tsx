import { X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import type { ProjectMember } from '../../../../shared/protocol/rest';
import { cn } from '../../../kit/cn';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { StatusPill } from '../../../kit/controls/settings';
import { Hint } from '../../../kit/controls/Tooltip';
import { ToolbarIconButton } from '../../../kit/controls/toolbar';
import { ConfirmActionDialog } from '../../../kit/dialogs/ConfirmActionDialog';
import { Skeleton } from '../../../kit/loading/Skeleton';
import { Avatar } from '../../../kit/pictures/Avatar';
import { AuthStore } from '../../auth/AuthStore';
import { reporting } from '../../backend/reporting';
import { UiSettingsStore } from '../../settings/UiSettingsStore';
import { leaveProject } from '../leaveProject';
import { ProjectMembersStore } from '../ProjectMembersStore';

export interface MemberListProps {
  readonly projectId: string;
  readonly projectName: string | null;
  /** Whether the user owns the project. Owners can remove members, and members can leave. */
  readonly canManage: boolean;
}

export function MemberList({ projectId, projectName, canManage }: MemberListProps) {
  const members = useStore(ProjectMembersStore, (state) => state.byProject[projectId]);
  const loading = useStore(ProjectMembersStore, (state) => state.loading[projectId] ?? false);
  const userId = useStore(AuthStore, (state) => state.user?.id);
  const [removing, setRemoving] = useState<ProjectMember | null>(null);
  const [leaving, setLeaving] = useState(false);
  const project = projectName === null ? 'the project' : `“${projectName}”`;

  if (!members) {
    return loading ? (
      <div className="flex flex-col gap-2">
        <Skeleton className="h-9" />
        <Skeleton className="h-9" />
      </div>
    ) : null;
  }
  return (
    <>
      <ul aria-label="Members" className="-mx-2 max-h-80 overflow-y-auto">
        {members.map((member) => {
          const isUser = userId !== undefined && member.user_id === userId;
          return (
            <MemberRow key={member.id} member={member} isUser={isUser}>
              {canManage && member.role !== 'owner' && (
                <RemoveButton member={member} onClick={() => setRemoving(member)} />
              )}
              {!canManage && isUser && (
                <GlassButton size="xs" onClick={() => setLeaving(true)}>
                  Leave
                </GlassButton>
              )}
            </MemberRow>
          );
        })}
      </ul>
      <ConfirmActionDialog
        open={removing !== null}
        onOpenChange={(open) => !open && setRemoving(null)}
        title="Remove from project?"
        description={`${removing?.full_name || removing?.email || 'This person'} will lose access to every chat of ${project}.`}
        confirmLabel="Remove"
        destructive
        onConfirm={() => reporting(ProjectMembersStore.getState().remove(projectId, removing?.id ?? ''))}
      />
      <ConfirmActionDialog
        open={leaving}
        onOpenChange={setLeaving}
        title="Leave this project?"
        description={`You will no longer see ${project} or its chats.`}
        confirmLabel="Leave"
        destructive
        onConfirm={() =>
          reporting(leaveProject(projectId).then(() => UiSettingsStore.getState().closeDialog('share')))
        }
      />
    </>
  );
}

interface MemberRowProps {
  readonly member: ProjectMember;
  readonly isUser: boolean;
  readonly children: ReactNode;
}

function MemberRow({ member, isUser, children }: MemberRowProps) {
  const { id, user_id, full_name, email, avatar_url, role, accepted } = member;
  return (
    <li className="group flex min-h-12 items-center gap-3 rounded-lg px-2 hover:bg-hover">
      <Avatar
        id={id}
        userId={user_id}
        name={full_name}
        email={email}
        src={avatar_url}
        className={cn(!accepted && 'opacity-50')}
      />
      <div className="min-w-0 flex-1">
        <p className="truncate">
          {full_name || email || 'Invited'}
          {isUser && <span className="text-ink-3"> (you)</span>}
        </p>
        {full_name && email && <p className="selectable truncate text-ink-3 text-sm">{email}</p>}
      </div>
      {children}
      <StatusPill ok={false}>{role === 'owner' ? 'Owner' : accepted ? 'Member' : 'Invited'}</StatusPill>
    </li>
  );
}

function RemoveButton({ member, onClick }: { readonly member: ProjectMember; readonly onClick: () => void }) {
  return (
    <Hint content="Remove from project">
      <ToolbarIconButton
        aria-label={`Remove ${member.full_name || member.email || 'Invited'}`}
        className="opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
        onClick={onClick}
      >
        <X aria-hidden="true" />
      </ToolbarIconButton>
    </Hint>
  );
}
