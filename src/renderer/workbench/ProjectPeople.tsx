import { Share2 } from 'lucide-react';
import { useStore } from 'zustand';
import { AuthStore } from '../app/auth/AuthStore';
import { ProjectMembersStore } from '../app/projects/ProjectMembersStore';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { GlassButton } from '../kit/controls/GlassButton';
import { AvatarStack, type AvatarStackProps } from '../kit/pictures/Avatar';

export interface ProjectMemberAvatarsProps extends Pick<AvatarStackProps, 'max' | 'size'> {
  readonly projectId: string;
}

export function ProjectMemberAvatars({ projectId, max = 4, size = 'sm' }: ProjectMemberAvatarsProps) {
  const members = useStore(ProjectMembersStore, (state) => state.byProject[projectId]);
  const user = useStore(AuthStore, (state) => state.user);
  const people = (members ?? [])
    .filter((member) => member.accepted)
    .map(({ id, user_id, full_name, email, avatar_url }) => ({
      id: user_id || id,
      // The user's own new name is known here before the list is loaded again.
      name: user && user_id === user.id ? user.full_name : full_name,
      email,
      src: avatar_url,
    }));
  return people.length > 0 ? <AvatarStack people={people} max={max} size={size} /> : null;
}

export function ShareButton({ projectId }: { readonly projectId: string }) {
  return (
    <GlassButton
      size="xs"
      onClick={() => UiSettingsStore.getState().openDialog({ kind: 'share', projectId })}
    >
      <Share2 />
      Share
    </GlassButton>
  );
}
