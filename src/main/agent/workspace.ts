import { mkdir } from 'node:fs/promises';
import { isAbsolute, join, relative } from 'node:path';
import type { ChatWorkspace } from '../../shared/records/tools';

/** Manages the folders in which the agents of a chat store their files. */
export interface Workspaces {
  chatWorkspacePaths(chatId: string): ChatWorkspace;
  ensureChatWorkspace(chatId: string): Promise<ChatWorkspace>;
  /** @param base the `subagents` folder of the chat */
  ensureSubagentFolder(base: string, subagentId: string, folder?: string): Promise<string>;
}

export function createWorkspaces(home: string): Workspaces {
  const chatWorkspacePaths = (chatId: string): ChatWorkspace => {
    const root = join(home, 'Dolva', 'chats', safeFolderName(chatId));
    return {
      root,
      outputs: join(root, 'outputs'),
      intermediate: join(root, 'intermediate'),
      subagents: join(root, 'subagents'),
    };
  };

  return {
    chatWorkspacePaths,
    async ensureChatWorkspace(chatId) {
      const workspace = chatWorkspacePaths(chatId);
      for (const folder of [workspace.outputs, workspace.intermediate, workspace.subagents]) {
        await mkdir(folder, { recursive: true });
      }
      return workspace;
    },
    async ensureSubagentFolder(base, subagentId, folder) {
      const path = subagentFolderPath(base, subagentId, folder);
      await mkdir(path, { recursive: true });
      return path;
    },
  };
}

export function safeFolderName(id: string): string {
  return (id ?? '').replace(/[^A-Za-z0-9_-]/g, '').slice(0, 80) || 'item';
}

/**
 * Returns the folder of a subagent. The folder named by the service is used only if it is directly inside the
 * base folder.
 */
export function subagentFolderPath(base: string, subagentId: string, folder = ''): string {
  const named = folder.trim();
  const name = isAbsolute(named) ? relative(base, named) : '';
  const isDirectChild = name !== '' && !name.startsWith('..') && !isAbsolute(name) && !/[/\\]/.test(name);
  return join(base, isDirectChild ? name : safeFolderName(subagentId));
}
