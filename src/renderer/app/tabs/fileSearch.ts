import type { ChatWorkspace } from '../../../shared/records/tools';
import { isAbsolutePath, isInsidePath, joinPath, relativePath } from '../files/paths';
import { pathKey } from '../folders/pathKey';
import { isHttpUrl } from './tabKinds';
import { cleanTarget, subagentPathOf } from './targets';

/** Folders in which to search for files that an agent names by a part of their path. */
export interface FileSearchContext {
  readonly workspace: ChatWorkspace | null;
  /** Folders of the project on this computer. */
  readonly projectRoots: readonly string[];
  /** Folders of the project on other computers, whose paths may be in the answers of a shared chat. */
  readonly foreignRoots: readonly string[];
  readonly subagentIds: readonly string[];
  /** Known folders of sub-agents, keyed by the id of the sub-agent. */
  readonly subagentFolders: Readonly<Record<string, string>>;
}

interface Candidates {
  /** All paths that the reference may stand for, with the most likely ones first. */
  readonly paths: readonly string[];
  /** The referenced path without the part that differs between computers. */
  readonly named: string;
}

/**
 * Searches all folders for the whole referenced path before searching for a shorter end of it. Otherwise,
 * `2024/plan.txt` could open another `plan.txt`.
 */
function candidateFilePaths(
  reference: string,
  subagentId: string | null | undefined,
  context: FileSearchContext,
): Candidates {
  const { workspace, projectRoots, foreignRoots, subagentFolders } = context;
  const target = cleanTarget(reference);
  if (target === '' || isHttpUrl(target) || target.startsWith('~')) {
    return { paths: target === '' ? [] : [target], named: target };
  }

  const ofSubagent = subagentPathOf(target);
  const foreignRoot = foreignRoots.find((root) => isInsidePath(root, target));
  const named =
    ofSubagent?.rest ??
    (foreignRoot === undefined ? target.replace(/^[/\\]+/, '') : relativePath(foreignRoot, target));

  const agents = [ofSubagent?.id, subagentId].filter((id) => typeof id === 'string');
  const folders = [...agents, ...Object.keys(subagentFolders)].flatMap((id) => subagentFolders[id] ?? []);
  if (workspace) {
    const { subagents, outputs, intermediate, root } = workspace;
    folders.push(...[...agents, ...context.subagentIds].map((id) => joinPath(subagents, id)));
    folders.push(subagents, outputs, intermediate, root);
  }
  folders.push(...projectRoots);
  const inFolders = endsOf(named).flatMap((end) => folders.map((folder) => joinPath(folder, end)));
  return { paths: [...new Set([...(isPlainAbsolute(target) ? [target] : []), ...inFolders])], named };
}

/** Returns a relative path, followed by its ends down to the file name. */
function endsOf(path: string): readonly string[] {
  const separators = [...path.matchAll(/[/\\]+/g)];
  return [path, ...separators.map(({ 0: separator, index }) => path.slice(index + separator.length))];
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
  contextOf: () => ({
    workspace: null,
    projectRoots: [],
    foreignRoots: [],
    subagentIds: [],
    subagentFolders: {},
  }),
  ensureWorkspace: async () => false,
};

/**
 * Registers the chat client's implementation. A direct import would be circular, because the chat client
 * imports this module.
 */
export function provideChatFolders(folders: ChatFolders): void {
  chatFolders = folders;
}

/** Returns the computer of a path such as `\\server\plans`, or null if the path has none. */
function computerOf(path: string): string | null {
  return /^[/\\]{2}([^/\\]*)/.exec(path.trim())?.[1]?.toLowerCase() ?? null;
}

/**
 * Whether a file may be read only because a text or a step of the agent mentions it. Windows signs in to the
 * computer of a path with the user's account, and its name could contain what an agent has read. So the computer
 * must be this one, or one with the text's own folder, the chat's folder or the project.
 */
export function isOnKnownComputer(reference: string, textFolder = ''): boolean {
  const { workspace, projectRoots } = chatFolders.contextOf();
  const known = [null, ...[textFolder, workspace?.root ?? '', ...projectRoots].map(computerOf)];
  return [reference, cleanTarget(reference)].every((path) => known.includes(computerOf(path)));
}

export interface ReferencePlace {
  /** Chat in whose folders relative paths are searched. */
  readonly chatId?: string;
  readonly subagentId?: string | null;
}

export interface FoundReference {
  /** Path or URL. If no such file exists, the most likely path. */
  readonly path: string;
  /** Whether only the end of the referenced path was found, so that this may be another file. */
  readonly isGuess: boolean;
}

/** Finds the file or URL that a reference stands for. */
export async function resolveReference(
  reference: string,
  { chatId, subagentId }: ReferencePlace = {},
): Promise<FoundReference> {
  const raw = reference.trim();
  if (isHttpUrl(raw)) return { path: raw, isGuess: false };
  // The unchanged text is checked first, because a file name may contain quotes or spaces that are removed
  // later.
  for (const path of new Set([reference, raw])) {
    if (isPlainAbsolute(path) && (await isFile(path))) return { path, isGuess: false };
  }

  const search = async () => {
    const { paths, named } = candidateFilePaths(raw, subagentId, chatFolders.contextOf(chatId));
    for (const path of paths) {
      if (isHttpUrl(path) || path.startsWith('~')) return { found: { path, isGuess: false }, paths };
      if (await isFile(path)) {
        return { found: { path, isGuess: !pathKey(path).endsWith(pathKey(named)) }, paths };
      }
    }
    return { found: null, paths };
  };
  let { found, paths } = await search();
  if (!chatFolders.contextOf(chatId).workspace && (found === null || found.isGuess)) {
    const hasFolders = await chatFolders.ensureWorkspace(chatId).catch(() => false);
    if (hasFolders) ({ found, paths } = await search());
  }
  return found ?? { path: paths.find(isPlainAbsolute) ?? (cleanTarget(raw) || raw), isGuess: false };
}

async function isFile(path: string): Promise<boolean> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return stat?.kind === 'file';
}
