import { isAbsolute, join, normalize, relative, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { ToolExecContext } from '../../../shared/records/tools';
import { kindAt } from '../../../shell/kindAt';
import { foldCase, isWithinPath } from '../../files/paths';
import { realTarget } from '../../files/realTarget';
import { expandUserPath } from '../../handlers/arguments';
import { ToolError } from '../../os/toolError';

/** Time in ms within which the links of a path must be resolved. */
const LINKS_MS = 5000;

export interface ToolPathPolicy {
  /** Whether a chat without roots may use the whole home folder. Default: true. */
  readonly allowHomeFallback?: boolean;
  readonly allowSkills?: boolean;
}

/** Decides which files of this machine the tools of a chat may access. */
export interface PathPolicy {
  /** The folder of the downloaded scripts. */
  readonly skillsRoot: string;
  /** Returns the folder that relative paths start from. A root that doesn't exist is treated as a folder. */
  firstFolderRoot(roots: readonly string[]): Promise<string>;
  isUnderRoots(path: string, roots: readonly string[]): Promise<boolean>;
  expandUserPath(text: string): string;
  /** Returns the full path for a path that contains only the id of a subagent. */
  resolveSubagentPath(path: string, roots: readonly string[]): Promise<string>;
  resolveAgainstRoots(path: string, roots: readonly string[]): Promise<string>;
  /**
   * Returns the absolute path for a path from the agent. Throws `path_not_allowed` if the chat may not access
   * it.
   */
  resolveToolPath(path: string, roots: readonly string[], policy: ToolPathPolicy): Promise<string>;
  /** Returns the path as it is shown to users: relative to the project folder if possible. */
  displayPath(path: string, roots: readonly string[]): Promise<string>;
}

export function pathPolicyFor(context: Pick<ToolExecContext, 'project_id'>): ToolPathPolicy {
  return { allowHomeFallback: context.project_id !== null };
}

/** `dataFolder` is the folder of the app's own data. */
export function createPathPolicy(
  home: string,
  dataFolder: string,
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): PathPolicy {
  const skillsRoot = join(home, 'Dolva', '.skills');
  const fold = (path: string) => foldCase(path, platform);
  const isWithin = (path: string, folder: string) => isWithinPath(fold(path), fold(folder));

  const firstFolderRoot = async (roots: readonly string[]) => {
    const kinds = await Promise.all(roots.map(kindAt));
    return roots[kinds.findIndex((kind) => kind !== 'file')] ?? home;
  };

  const isNamedIn = (path: string, folders: readonly string[]) =>
    folders.some((folder) => isWithin(path, resolve(folder)));

  /**
   * Whether both the path and the target of its links are inside the folders, since a link may lead out of a
   * folder.
   */
  const isUnderRoots = async (path: string, roots: readonly string[]) => {
    if (!isNamedIn(resolve(path), roots)) return false;
    const target = await targetInTime(resolve(path));
    const folders = await Promise.all(roots.map((root) => targetInTime(resolve(root))));
    return folders.some((folder) => isWithin(target, folder));
  };

  const leadsTo = async (folder: string, path: string) =>
    isWithin(await targetInTime(path), await targetInTime(folder));

  const isIn = async (folder: string, path: string) =>
    isWithin(resolve(path), folder) || (await leadsTo(folder, resolve(path)));

  const resolveSubagentPath = async (path: string, roots: readonly string[]) => {
    const [, id, rest = ''] = /^\/(?:subagents\/)?(sub_[A-Za-z0-9_-]+)(?:\/(.*))?$/.exec(path.trim()) ?? [];
    if (id === undefined) return path;
    const folders = roots.map((root) => join(root, 'subagents'));
    const firstWith = async (name: string) => {
      const kinds = await Promise.all(folders.map((candidate) => kindAt(join(candidate, name))));
      return folders[kinds.findIndex((kind) => kind !== null)];
    };
    const folder = (await firstWith(id)) ?? (await firstWith(''));
    return folder === undefined ? path : join(folder, id, rest.replace(/^[/\\]+/, ''));
  };

  const resolveAgainstRoots = async (path: string, roots: readonly string[]) =>
    isAbsolute(path) ? normalize(path) : resolve(await firstFolderRoot(roots), path);

  return {
    skillsRoot,
    firstFolderRoot,
    isUnderRoots,
    expandUserPath: (text) => expandUserPath(text, home, env),
    resolveSubagentPath,
    resolveAgainstRoots,

    async resolveToolPath(path, roots, { allowHomeFallback = true, allowSkills = false }) {
      const named = expandUserPath(await resolveSubagentPath(path, roots), home, env);
      const candidate = await resolveAgainstRoots(named, roots);
      const refuse = (place: string) => {
        if (roots.length > 0)
          return notAllowed(`Path is outside the allowed roots of this chat (${roots.join(', ')}): ${place}`);
        return notAllowed(
          allowHomeFallback
            ? `Path is outside your home directory: ${place}`
            : 'This chat has no project folders and no attached paths, so file tools cannot access local paths. Ask the user to attach a file or folder, or to create a project and add source folders.',
        );
      };
      const folders = roots.length === 0 && allowHomeFallback ? [home] : roots;
      // Compares the text before any link is followed. Windows signs in to the computer that a path such as
      // `\\server\plans` names, even if the path is refused afterwards.
      if (!isNamedIn(candidate, [...folders, skillsRoot, await targetInTime(skillsRoot)]))
        throw refuse(candidate);
      // Checked before the roots, so that these folders stay protected inside a root.
      if (await isIn(dataFolder, candidate)) {
        throw notAllowed(`Dolva’s own data can’t be opened, because it contains the sign-in: ${candidate}`);
      }
      if (await isIn(skillsRoot, candidate)) {
        if (!allowSkills) {
          throw notAllowed(
            'Skill files cannot be opened. Read instructions with read_skill, and use get_scripts to run a script.',
          );
        }
        if (await leadsTo(skillsRoot, candidate)) return candidate;
      }
      if (await isUnderRoots(candidate, folders)) return candidate;
      throw refuse(
        isNamedIn(candidate, folders)
          ? `${candidate}, a link to ${await targetInTime(candidate)}`
          : candidate,
      );
    },

    async displayPath(path, roots) {
      const relativePath = relative(await firstFolderRoot(roots), path);
      return relativePath === '' || relativePath.startsWith('..') || isAbsolute(relativePath)
        ? path
        : relativePath;
    },
  };
}

/** Resolves the links of a path. Throws if that takes too long, because the path may lead anywhere. */
async function targetInTime(path: string): Promise<string> {
  const target = await Promise.race([realTarget(path), wait(LINKS_MS, null, { ref: false })]);
  if (target === null) {
    throw notAllowed(`${path} doesn’t respond. Its server or disk can’t be reached.`);
  }
  return target;
}

function notAllowed(message: string): ToolError {
  return new ToolError('path_not_allowed', message);
}
