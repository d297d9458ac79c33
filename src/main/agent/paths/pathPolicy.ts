import { existsSync } from 'node:fs';
import { isAbsolute, join, normalize, relative, resolve } from 'node:path';
import type { ToolExecContext } from '../../../shared/records/tools';
import { foldCase, isWithinPath } from '../../files/paths';
import { realTarget } from '../../files/realTarget';
import { ToolError } from '../../os/toolError';
import { expandUserPath } from './expandUserPath';
import { kindAt } from './kindAt';

export interface ToolPathPolicy {
  /** Whether a chat without roots may use the whole home folder; true unless told otherwise. */
  readonly allowHomeFallback?: boolean;
  readonly allowSkills?: boolean;
}

/** Which files of this machine the tools of a chat may touch. */
export interface PathPolicy {
  /** The folder of the delivered scripts. */
  readonly skillsRoot: string;
  /** The base of relative paths. A root that does not exist counts as a folder. */
  firstFolderRoot(roots: readonly string[]): string;
  isUnderRoots(path: string, roots: readonly string[]): boolean;
  isInSkillsFolder(path: string): boolean;
  expandUserPath(text: string): string;
  /** Finds the file or folder that an agent names by a sub-agent's id alone. */
  resolveSubagentPath(path: string, roots: readonly string[]): string;
  resolveAgainstRoots(path: string, roots: readonly string[]): string;
  /** The absolute path that the agent means; throws `path_not_allowed` when the chat may not use it. */
  resolveToolPath(path: string, roots: readonly string[], policy: ToolPathPolicy): string;
  /** The path as people of the project know it. */
  displayPath(path: string, roots: readonly string[]): string;
}

export function pathPolicyFor(context: Pick<ToolExecContext, 'project_id'>): ToolPathPolicy {
  return { allowHomeFallback: context.project_id !== null };
}

export function createPathPolicy(
  home: string,
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
): PathPolicy {
  const skillsRoot = join(home, 'Dolva', '.skills');
  const fold = (path: string) => foldCase(path, platform);
  const isWithin = (path: string, folder: string) => isWithinPath(fold(path), fold(folder));

  const firstFolderRoot = (roots: readonly string[]) => roots.find((root) => kindAt(root) !== 'file') ?? home;

  /** A link may lead out of a folder, so both the path and what it stands for must lie inside. */
  const liesIn = (path: string, folders: readonly string[]) => {
    if (!folders.some((folder) => isWithin(path, folder))) return false;
    const target = realTarget(path);
    return folders.some((folder) => isWithin(target, realTarget(folder)));
  };

  const isUnderRoots = (path: string, roots: readonly string[]) =>
    liesIn(
      resolve(path),
      roots.map((root) => resolve(root)),
    );

  const leadsToSkills = (path: string) => isWithin(realTarget(path), realTarget(skillsRoot));

  const isInSkillsFolder = (path: string) =>
    isWithin(resolve(path), skillsRoot) || leadsToSkills(resolve(path));

  const resolveSubagentPath = (path: string, roots: readonly string[]) => {
    const [, id, rest = ''] = /^\/(?:subagents\/)?(sub_[A-Za-z0-9_-]+)(?:\/(.*))?$/.exec(path.trim()) ?? [];
    if (id === undefined) return path;
    const folders = roots.map((root) => join(root, 'subagents'));
    const folder = folders.find((one) => existsSync(join(one, id))) ?? folders.find((one) => existsSync(one));
    return folder === undefined ? path : join(folder, id, rest.replace(/^[/\\]+/, ''));
  };

  const resolveAgainstRoots = (path: string, roots: readonly string[]) =>
    isAbsolute(path) ? normalize(path) : resolve(firstFolderRoot(roots), path);

  return {
    skillsRoot,
    firstFolderRoot,
    isUnderRoots,
    isInSkillsFolder,
    expandUserPath: (text) => expandUserPath(text, home, env),
    resolveSubagentPath,
    resolveAgainstRoots,

    resolveToolPath(path, roots, { allowHomeFallback = true, allowSkills = false }) {
      const named = expandUserPath(resolveSubagentPath(path, roots), home, env);
      const candidate = resolveAgainstRoots(named, roots);
      // Before the roots, so that a scripts folder inside a root stays closed.
      if (isInSkillsFolder(candidate)) {
        if (!allowSkills) {
          throw notAllowed(
            'Skill files cannot be opened. Read instructions with read_skill, and use get_scripts to run a script.',
          );
        }
        if (leadsToSkills(candidate)) return candidate;
      }
      if (roots.length > 0) {
        if (isUnderRoots(candidate, roots)) return candidate;
        const isLink = roots.some((root) => isWithin(candidate, root));
        const place = isLink ? `${candidate}, a link to ${realTarget(candidate)}` : candidate;
        throw notAllowed(`Path is outside the allowed roots of this chat (${roots.join(', ')}): ${place}`);
      }
      if (!allowHomeFallback) {
        throw notAllowed(
          'This chat has no project folders and no attached paths, so file tools cannot access local paths. Ask the user to attach a file or folder, or to create a project and add source folders.',
        );
      }
      if (liesIn(candidate, [home])) return candidate;
      throw notAllowed(`Path is outside your home directory: ${candidate}`);
    },

    displayPath(path, roots) {
      const way = relative(firstFolderRoot(roots), path);
      return way === '' || way.startsWith('..') || isAbsolute(way) ? path : way;
    },
  };
}

function notAllowed(message: string): ToolError {
  return new ToolError('path_not_allowed', message);
}
