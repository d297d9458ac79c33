import { LayoutStore } from '../../../app/layout/LayoutStore';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { focusMessageBox } from './focusMessageBox';

/** Shows an empty chat of a project, ready to be written in. */
export function openNewChat(projectId: string): void {
  LayoutStore.getState().setRightOpen(true);
  ProjectsStore.getState().beginNewChat(projectId);
  // A chat that was already visible doesn't request the focus again.
  requestAnimationFrame(focusMessageBox);
}
