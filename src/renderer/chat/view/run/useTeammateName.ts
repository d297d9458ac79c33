import { useStore } from 'zustand';
import { ProjectMembersStore } from '../../../app/projects/ProjectMembersStore';

/** Returns the name of another member of the project. */
export function useTeammateName(userId: string | null | undefined): string {
  const person = useStore(ProjectMembersStore, ({ people }) => people[userId ?? '']);
  return person?.full_name || person?.email || 'a teammate';
}
