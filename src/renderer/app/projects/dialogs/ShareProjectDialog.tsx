import { type FormEvent, useEffect, useState } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';
import { GlassInput } from '../../../kit/controls/Field';
import { GlassButton } from '../../../kit/controls/GlassButton';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '../../../kit/dialogs/Dialog';
import { useFocusOnShow } from '../../../kit/useFocusOnShow';
import { userErrorMessage } from '../../backend/userErrorMessage';
import { isServiceLocal } from '../../buildSettings';
import { UiSettingsStore, usePageDialog } from '../../settings/UiSettingsStore';
import { ProjectMembersStore } from '../ProjectMembersStore';
import { ProjectsStore } from '../ProjectsStore';
import { DialogError } from './DialogError';
import { MemberList } from './MemberList';

/** Shows who has access to a project. Its owner can invite and remove people. */
export function ShareProjectDialog() {
  const projectId = usePageDialog('share')?.projectId ?? null;
  const project = useStore(ProjectsStore, ({ projects }) => projects.find(({ id }) => id === projectId));
  const [sending, setSending] = useState(false);
  const { closeDialog } = UiSettingsStore.getState();
  return (
    <Dialog open={projectId !== null} onOpenChange={(open) => !open && !sending && closeDialog('share')}>
      <DialogContent className="sm:max-w-[520px]" showCloseButton={!sending}>
        <DialogHeader>
          <DialogTitle className="pr-8">Share “{project?.name ?? 'project'}”</DialogTitle>
          <DialogDescription>
            Everyone on the project sees its chats, context and outputs, and can send messages.
            {isServiceLocal() &&
              ' The project is only on this computer: people you invite see it once they sign in here, not on their own computers.'}
          </DialogDescription>
        </DialogHeader>
        {projectId !== null && (
          <Sharing
            key={projectId}
            projectId={projectId}
            projectName={project?.name ?? null}
            canManage={project?.role !== 'member'}
            sending={sending}
            onSending={setSending}
          />
        )}
      </DialogContent>
    </Dialog>
  );
}

interface SharingProps {
  readonly projectId: string;
  readonly projectName: string | null;
  readonly canManage: boolean;
  readonly sending: boolean;
  readonly onSending: (sending: boolean) => void;
}

function Sharing({ projectId, projectName, canManage, sending, onSending }: SharingProps) {
  const [email, setEmail] = useState('');
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    ProjectMembersStore.getState()
      .load(projectId)
      .catch((failure: unknown) => setError(userErrorMessage(failure)));
  }, [projectId]);
  const field = useFocusOnShow(sending);

  async function invite(event: FormEvent) {
    event.preventDefault();
    const address = email.trim();
    if (address === '' || sending) return;
    onSending(true);
    setError(null);
    try {
      const member = await ProjectMembersStore.getState().invite(projectId, address);
      setEmail('');
      const name = member.email ?? address;
      if (member.accepted) toast.success(`${member.full_name || name} can now see this project`);
      else if (!isServiceLocal()) toast.success(`Invitation sent to ${name}`);
      else toast.success(`${name} will see this project after signing in on this computer`);
    } catch (failure) {
      setError(userErrorMessage(failure));
    } finally {
      onSending(false);
    }
  }

  return (
    <>
      {canManage && (
        <form className="flex gap-2" onSubmit={invite} noValidate data-user-only>
          <GlassInput
            ref={field}
            type="email"
            aria-label="Email"
            placeholder="colleague@office.com"
            disabled={sending}
            value={email}
            onChange={(event) => setEmail(event.target.value)}
          />
          <GlassButton
            type="submit"
            size="sm"
            variant="primary"
            disabled={email.trim() === ''}
            busy={sending}
          >
            Invite
          </GlassButton>
        </form>
      )}
      <DialogError message={error} />
      <MemberList projectId={projectId} projectName={projectName} canManage={canManage} />
    </>
  );
}
