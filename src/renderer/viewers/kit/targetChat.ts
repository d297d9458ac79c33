import { toast } from 'sonner';
import { userErrorMessage } from '../../app/backend/userErrorMessage';
import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { startNewChat } from '../../chat/view/panel/startNewChat';

/** The chat that is shown, or a new one; null when there can't be any, of which the user is told. */
export async function targetChat(withoutProject = 'Open a project to start a chat.'): Promise<string | null> {
  const { selectedChatId, defaultProjectId } = ProjectsStore.getState();
  if (selectedChatId) return selectedChatId;
  const projectId = defaultProjectId();
  if (!projectId) {
    toast.message(withoutProject);
    return null;
  }
  try {
    return await startNewChat(projectId, { select: true });
  } catch (error) {
    toast.error(userErrorMessage(error));
    return null;
  }
}
