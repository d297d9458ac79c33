import { useStore } from 'zustand';
import { ProjectMembersStore, teammateName } from '../../../app/projects/ProjectMembersStore';

/** Returns the name of another member of the project. */
export function useTeammateName(userId: string | null | undefined): string {
  return useStore(ProjectMembersStore, ({ people }) => teammateName(people, userId));
}
