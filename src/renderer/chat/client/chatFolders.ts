import { ProjectsStore } from '../../app/projects/ProjectsStore';
import type { ChatFolders } from '../../app/tabs/fileSearch';
import { ChatSessionStore } from './ChatSessionStore';

const chosen = (chatId?: string) => chatId ?? ProjectsStore.getState().selectedChatId ?? '';

/** The folders in which to find a file that the agent mentions by only a part of its path. */
export const chatFolders: ChatFolders = {
  contextOf(chatId) {
    const session = ChatSessionStore.getState().sessions[chosen(chatId)];
    const { selectedProjectId, localRoots, details } = ProjectsStore.getState();
    const projectId = session?.projectId ?? selectedProjectId;
    const agents = Object.values(session?.runs ?? {})
      .flatMap(({ steps }) => steps)
      .filter((step) => step.type === 'subagent');
    const roots = projectId ? localRoots(projectId) : [];
    const allRoots = details[projectId ?? '']?.sources.map(({ path }) => path) ?? [];
    return {
      workspace: session?.workspace ?? null,
      projectRoots: roots,
      foreignRoots: allRoots.filter((root) => !roots.includes(root)),
      subagentIds: agents.map(({ id }) => id),
      subagentFolders: Object.fromEntries(agents.flatMap(({ id, folder }) => (folder ? [[id, folder]] : []))),
    };
  },
  ensureWorkspace: async (chatId) =>
    (await ChatSessionStore.getState().ensureWorkspace(chosen(chatId))) !== null,
};
