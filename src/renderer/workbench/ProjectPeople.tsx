import { Share2 } from 'lucide-react';
import { useStore } from 'zustand';
import { AuthStore } from '../app/auth/AuthStore';
import { ProjectMembersStore } from '../app/projects/ProjectMembersStore';
import { AvatarStack, type AvatarStackProps } from '../kit/Avatar';
import { GlassButton } from '../kit/GlassButton';
import { Hint } from '../kit/Tooltip';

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

export function ShareButton() {
  return (
    <Hint content="Coming soon" side="bottom">
      {/* A disabled button shows no tooltip, so the element around it does. */}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: makes the tooltip reachable by keyboard. */}
      <span tabIndex={0} className="inline-flex rounded-md">
        <GlassButton size="xs" disabled>
          <Share2 />
          Share
        </GlassButton>
      </span>
    </Hint>
  );
}
