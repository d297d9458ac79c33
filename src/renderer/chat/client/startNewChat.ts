import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { ChatSessionStore } from './ChatSessionStore';

export interface NewChatOptions {
  readonly model?: string;
  readonly reasoning_effort?: string;
  /** Whether the chat is shown immediately. */
  readonly select?: boolean;
}

/** Creates a chat on the service, opens it, and returns its id. Rejects if that fails. */
export async function startNewChat(
  projectId: string,
  { select = false, ...settings }: NewChatOptions = {},
): Promise<string> {
  const { id } = await ProjectsStore.getState().createChat(projectId, settings);
  await ChatSessionStore.getState().openChat(id, projectId);
  if (select) ProjectsStore.getState().select(projectId, id);
  return id;
}
