import { toast } from 'sonner';
import type { DeletedChats } from '../../../shared/records/tools';
import { AuthStore } from '../../app/auth/AuthStore';
import { backendApi } from '../../app/backend/api';
import { AppInfoStore } from '../../app/info/AppInfoStore';
import { ProjectsStore } from '../../app/projects/ProjectsStore';
import { ChatSessionStore } from './ChatSessionStore';
import { beginningOf } from './runs/ownRuns';
import { isActiveRunStatus } from './runs/runStatus';
import { reportFailure } from './session/ChatClient';
import { secureMessages } from './unsent/keptMessages';

/** Deletes a chat. Its files on this computer go to the trash. */
export async function deleteChat(chatId: string): Promise<void> {
  const traces = await tracesOf([chatId]);
  await ProjectsStore.getState().deleteChat(chatId);
  closeDeleted([chatId]);
  void discard({ ...traces, projectId: null }).catch(reportFailure);
}

/** Deletes a project for everyone. The files of its chats on this computer go to the trash. */
export async function deleteProject(projectId: string): Promise<void> {
  const { items } = await backendApi.projects.chats.list(projectId);
  const chatIds = items.map(({ id }) => id);
  const traces = await tracesOf(chatIds);
  await ProjectsStore.getState().deleteProject(projectId);
  closeDeleted(chatIds);
  void discard({ ...traces, projectId }).catch(reportFailure);
}

/** Returns the ids of the other users for whom the agent is at work in a project. */
export async function othersAtWork(projectId: string): Promise<readonly string[]> {
  const { items: chats } = await backendApi.projects.chats.list(projectId);
  const senders = await Promise.all(
    chats.map(async ({ id }) => {
      const run = (await backendApi.chats.runs(id)).items.find(({ status }) => isActiveRunStatus(status));
      if (!run) return [];
      const { items: messages } = await backendApi.chats.messages(id);
      return beginningOf(messages, run.id)?.user_id ?? [];
    }),
  );
  const userId = AuthStore.getState().user?.id;
  return [...new Set(senders.flat())].filter((id) => id !== userId);
}

/** Finds out what this computer has of chats. Their deletion doesn't depend on it. */
async function tracesOf(chatIds: readonly string[]): Promise<Omit<DeletedChats, 'projectId'>> {
  const [runIds, pictures] = await Promise.all([
    runsOf(chatIds).catch(noneOf),
    pastedPictures(chatIds).catch(noneOf),
  ]);
  return { chatIds, runIds, pictures };
}

async function runsOf(chatIds: readonly string[]): Promise<readonly string[]> {
  const lists = await Promise.all(chatIds.map((id) => backendApi.chats.runs(id)));
  return lists.flatMap(({ items }) => items.map(({ id }) => id));
}

function closeDeleted(chatIds: readonly string[]): void {
  const { activeRun, closeChat } = ChatSessionStore.getState();
  for (const id of chatIds) {
    const run = activeRun(id);
    // The service has stopped the run, but its commands on this computer would continue.
    if (run) dolva.tools.cancelAll(run.id).catch(reportFailure);
    closeChat(id);
  }
  ChatSessionStore.setState(({ sessions }) => ({
    sessions: Object.fromEntries(Object.entries(sessions).filter(([id]) => !chatIds.includes(id))),
  }));
}

/** Removes what this computer still has of deleted chats. */
async function discard(deleted: DeletedChats): Promise<void> {
  // Otherwise, messages that wait to be stored would be stored afterwards.
  await secureMessages();
  const [failure] = await dolva.workspace.discard(deleted);
  if (failure) toast.error(`${failure.path} is still there.`, { description: failure.message });
}

/** Returns the paths of pictures on this computer that were pasted into messages of these chats. */
async function pastedPictures(chatIds: readonly string[]): Promise<readonly string[]> {
  const { info } = AppInfoStore.getState();
  const folder = `${info?.home_dir.replaceAll('\\', '/')}/Dolva/pasted/`;
  const lists = await Promise.all(chatIds.map((id) => backendApi.chats.messages(id)));
  const attached = lists.flatMap(({ items }) => items.flatMap(({ attachments }) => attachments));
  const paths = new Set(attached.map(({ local_path }) => local_path));
  return [...paths].filter((path) => path.replaceAll('\\', '/').startsWith(folder));
}

/** Removes nothing more if the service doesn't say what belongs to which chat. */
function noneOf(error: unknown): readonly string[] {
  reportFailure(error);
  return [];
}
