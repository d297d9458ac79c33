import type { ChatWorkspace } from '../../../shared/records/tools';
import { isAbsolutePath, joinPath } from '../explorer/paths';
import { isHttpUrl } from './tabKinds';
import { cleanTarget, subagentPathOf } from './targets';

/** Where the files may lie that an agent names by a part of their path. */
export interface FileSearchContext {
  readonly workspace: ChatWorkspace | null;
  /** The project's folders on this machine. */
  readonly projectRoots: readonly string[];
  readonly subagentIds: readonly string[];
  /** By the sub-agent's id, as far as they are known. */
  readonly subagentFolders: Readonly<Record<string, string>>;
}

/** Every path that a reference may stand for, the likeliest first. */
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
  /** As it is named, then the bare file. */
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

/** What the chat client knows of a chat's folders. */
export interface ChatFolders {
  /** Of the given chat, else of the selected one. */
  contextOf(chatId?: string): FileSearchContext;
  /** Makes sure of the chat's folders; false when it has none now either. */
  ensureWorkspace(chatId?: string): Promise<boolean>;
}

let chatFolders: ChatFolders = {
  contextOf: () => ({ workspace: null, projectRoots: [], subagentIds: [], subagentFolders: {} }),
  ensureWorkspace: async () => false,
};

/** The chat client builds on the document tabs, so it hands in what they need of it. */
export function provideChatFolders(folders: ChatFolders): void {
  chatFolders = folders;
}

export interface ReferencePlace {
  /** The chat, and the sub-agent in it, in whose folders a relative name is looked for. */
  readonly chatId?: string;
  readonly subagentId?: string | null;
}

/** The path or address that a reference stands for; where no such file exists, the likeliest path. */
export async function resolveReference(
  reference: string,
  { chatId, subagentId }: ReferencePlace = {},
): Promise<string> {
  const raw = reference.trim();
  if (isHttpUrl(raw)) return raw;
  // As it stands first: only running text has marks and blanks around a name.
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
