import { toast } from 'sonner';
import type { Stop } from '../../../shared/lifecycle';
import { ProjectMembersStore } from './ProjectMembersStore';
import { ProjectsStore } from './ProjectsStore';

export async function leaveProject(projectId: string): Promise<void> {
  await ProjectMembersStore.getState().remove(projectId, 'me');
  dolva.window.tellOthers({ kind: 'project-gone', projectId });
  ProjectsStore.getState().removeProjectLocally(projectId);
}

/** Closes projects that the user deletes or leaves in another window. */
export function followLostProjects(): Stop {
  return dolva.window.onNews((message) => {
    if (message.kind !== 'project-gone') return;
    const { projects, selectedProjectId, removeProjectLocally } = ProjectsStore.getState();
    const project = projects.find(({ id }) => id === message.projectId);
    if (!project) return;
    if (project.id === selectedProjectId) {
      toast.message(`“${project.name}” was closed: you deleted or left it in another window`);
    }
    removeProjectLocally(project.id);
  });
}
