import { useEffect } from 'react';
import type { ProjectMember } from '../../../../shared/protocol/rest';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { FeedbackDialog } from '../../feedback/FeedbackDialog';
import { FeedbackStore } from '../../feedback/FeedbackStore';
import { UiSettingsStore } from '../../settings/UiSettingsStore';
import { ProjectMembersStore } from '../ProjectMembersStore';
import { ProjectsStore } from '../ProjectsStore';
import { ProjectSettingsDialog } from './ProjectSettingsDialog';
import { ShareProjectDialog } from './ShareProjectDialog';

const member = (
  id: string,
  full_name: string | null,
  role: ProjectMember['role'],
  accepted = true,
): ProjectMember => ({
  id,
  full_name,
  email: `${id}@office.com`,
  avatar_url: null,
  role,
  accepted,
});

function Dialogs() {
  useEffect(() => {
    ProjectsStore.setState({
      projects: ['owner', 'member'].map((role) => ({
        id: role,
        name: 'Villa Lund',
        role,
        updated_at: '2025-03-28T09:30:00Z',
        instructions: 'Units are millimetres.',
      })),
      readProject: async () => ({ kind: 'failed', error: null }),
    });
    const people = [
      member('ada', 'Ada Lund', 'owner'),
      member('ben', 'Ben Okafor', 'member'),
      member('cy', null, 'member', false),
    ];
    ProjectMembersStore.setState({
      byProject: { owner: people, member: people },
      load: async () => people,
    });
  }, []);
  const { openDialog } = UiSettingsStore.getState();
  const openFeedback = () =>
    FeedbackStore.getState().openViewer({ source: 'viewer', viewer: 'ifc', fileName: 'Villa.ifc' });
  return (
    <div className="flex gap-3">
      <GlassButton size="sm" onClick={() => openDialog({ kind: 'projectSettings', projectId: 'owner' })}>
        Project settings
      </GlassButton>
      <GlassButton size="sm" onClick={() => openDialog({ kind: 'projectSettings', projectId: 'member' })}>
        Settings of a shared project
      </GlassButton>
      <GlassButton size="sm" onClick={() => openDialog({ kind: 'share', projectId: 'owner' })}>
        Share
      </GlassButton>
      <GlassButton size="sm" onClick={openFeedback}>
        Feedback
      </GlassButton>
      <ProjectSettingsDialog />
      <ShareProjectDialog />
      <FeedbackDialog />
    </div>
  );
}

export default { 'Project dialogs': Dialogs };
