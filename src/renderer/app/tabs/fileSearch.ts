import type { ChatWorkspace } from '../../../shared/records/tools';
import { isAbsolutePath, joinPath } from '../explorer/paths';
import { isHttpUrl } from './tabKinds';
import { cleanTarget, subagentPathOf } from './targets';

/** Folders in which to search for files that an agent names by a part of their path. */
export interface FileSearchContext {
  readonly workspace: ChatWorkspace | null;
  /** Folders of the project on this computer. */
  readonly projectRoots: readonly string[];
  readonly subagentIds: readonly string[];
  /** Known folders of sub-agents, keyed by the id of the sub-agent. */
  readonly subagentFolders: Readonly<Record<string, string>>;
}

/** Returns all paths that a reference may stand for, with the most likely ones first. */
function candidateFilePaths(
  reference: string,
  subagentId: string | null | undefined,
  context: FileSearchContext,
): readonly string[] {
  const { workspace, projectRoots, subagentFolders } = context;
  const target = cleanTarget(reference);
  if (target === '') return [];
  if (isHttpUrl(target) || target.startsWith('~')) return [target];

  const ofSubagent = subagentPathOf(target);
  const rest = ofSubagent?.rest ?? target.replace(/^[/\\]+/, '');
  const name = rest.split(/[/\\]/).at(-1) ?? rest;
  /** Returns the referenced path in a folder, and the bare file name in this folder. */
  const inside = (folder: string) => [joinPath(folder, rest), joinPath(folder, name)];

  const named = [ofSubagent?.id, subagentId].filter((id) => typeof id === 'string');
  const folders = [...named, ...Object.keys(subagentFolders)].flatMap((id) => subagentFolders[id] ?? []);
  const candidates = [...(isPlainAbsolute(target) ? [target] : []), ...folders.flatMap(inside)];
  if (workspace) {
    const { subagents, outputs, intermediate, root } = workspace;
    for (const id of [...named, ...context.subagentIds]) candidates.push(...inside(joinPath(subagents, id)));
    candidates.push(...[subagents, outputs, intermediate, root].map((folder) => joinPath(folder, rest)));
    candidates.push(joinPath(outputs, name), joinPath(intermediate, name));
  }
  candidates.push(...projectRoots.flatMap(inside));
  return [...new Set(candidates)];
}

function isPlainAbsolute(path: string): boolean {
  return isAbsolutePath(path) && !subagentPathOf(path);
}

/** Access to the folders of a chat, provided by the chat client. */
export interface ChatFolders {
  /** Returns the folders of the given chat, or of the selected one. */
  contextOf(chatId?: string): FileSearchContext;
  /** Creates the folders of a chat if necessary. Returns false if this fails. */
  ensureWorkspace(chatId?: string): Promise<boolean>;
}

let chatFolders: ChatFolders = {
  contextOf: () => ({ workspace: null, projectRoots: [], subagentIds: [], subagentFolders: {} }),
  ensureWorkspace: async () => false,
};

/**
 * Registers the chat client's implementation. A direct import would be circular, because the chat client
 * imports this module.
 */
export function provideChatFolders(folders: ChatFolders): void {
  chatFolders = folders;
}

export interface ReferencePlace {
  /** Chat in whose folders relative paths are searched. */
  readonly chatId?: string;
  readonly subagentId?: string | null;
}

/**
 * Returns the path or URL that a reference stands for. If no such file exists, returns the most likely path.
 */
export async function resolveReference(
  reference: string,
  { chatId, subagentId }: ReferencePlace = {},
): Promise<string> {
  const raw = reference.trim();
  if (isHttpUrl(raw)) return raw;
  // The unchanged text is checked first, because a file name may contain quotes or spaces that are removed
  // later.
  for (const path of new Set([reference, raw])) {
    if (isPlainAbsolute(path) && (await isFile(path))) return path;
  }

  const search = async () => {
    const candidates = candidateFilePaths(raw, subagentId, chatFolders.contextOf(chatId));
    for (const path of candidates) {
      if (isHttpUrl(path) || path.startsWith('~') || (await isFile(path))) return { found: path, candidates };
    }
    return { found: null, candidates };
  };
  let { found, candidates } = await search();
  if (found === null && !chatFolders.contextOf(chatId).workspace) {
    const hasFolders = await chatFolders.ensureWorkspace(chatId).catch(() => false);
    if (hasFolders) ({ found, candidates } = await search());
  }
  return found ?? candidates.find(isPlainAbsolute) ?? (cleanTarget(raw) || raw);
}

async function isFile(path: string): Promise<boolean> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return stat?.kind === 'file';
}
