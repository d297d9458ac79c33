import { ProjectMembersStore } from './ProjectMembersStore';
import { ProjectsStore } from './ProjectsStore';

export async function leaveProject(projectId: string): Promise<void> {
  await ProjectMembersStore.getState().remove(projectId, 'me');
  ProjectsStore.getState().removeProjectLocally(projectId);
}
