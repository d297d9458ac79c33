import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { ChatSessionStore } from './ChatSessionStore';

export interface NewChatOptions {
  readonly model?: string;
  readonly reasoning_effort?: string;
  /** Shows the chat at once. */
  readonly select?: boolean;
}

/** Creates a chat on the service and opens it; answers its id. Failures reach the caller. */
export async function startNewChat(
  projectId: string,
  { select = false, ...settings }: NewChatOptions = {},
): Promise<string> {
  const { id } = await ProjectsStore.getState().createChat(projectId, settings);
  await ChatSessionStore.getState().openChat(id, projectId);
  if (select) ProjectsStore.getState().select(projectId, id);
  return id;
}
