import { LayoutStore } from '../app/layout/LayoutStore';
import { ProjectsStore } from '../app/projects/ProjectsStore';

/** Shows an empty chat of the given project, else of the selected one. */
export function beginNewChatIn(projectId = ProjectsStore.getState().selectedProjectId): void {
  if (!projectId) return;
  LayoutStore.getState().setRightOpen(true);
  ProjectsStore.getState().beginNewChat(projectId);
}
