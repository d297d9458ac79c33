import type { Core } from '../core';
import { createPython, type Python } from '../os/python';
import { ToolError } from '../os/toolError';
import type { AgentServices } from '../services/agent';
import type { UserCommandServices } from '../services/userCommands';
import { indexProjectSources } from './listing/indexProjectSources';
import type { AgentNeighbours } from './neighbours';
import { createPathPolicy, type PathPolicy } from './paths/pathPolicy';
import { createProjectRoots, type ProjectRoots } from './projectRoots';
import { createShellCalls, type ShellCalls } from './shell/shellCalls';
import { createSkillsFolder } from './skills/createSkillsFolder';
import type { SkillsFolder } from './skills/SkillsFolder';
import { createTerminalStream, type TerminalStream } from './terminalStream';
import { createToolCalls, type ToolCalls } from './tools/toolCalls';
import { createUserCommands, type UserCommandFacts } from './userCommands/userCommands';
import { createWorkspaces, type Workspaces } from './workspace';

/** What the tools of the agent work with. */
export interface AgentHands
  extends AgentNeighbours,
    PathPolicy,
    ProjectRoots,
    Python,
    ShellCalls,
    TerminalStream,
    UserCommandServices,
    Workspaces {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  /** What the core itself was started with. */
  readonly env: NodeJS.ProcessEnv;
  readonly skillsFolder: SkillsFolder;
  /** Throws `cancelled` once the run was stopped or the app is quitting. */
  refuseWhenStopped(runId: string): void;
}

export interface AgentRuntime extends AgentServices, AgentHands, ToolCalls {}

/** Everything that the hosted agent can do on this machine. */
export function createAgentRuntime(
  {
    platform,
    home,
    settings,
    windows,
    owner,
    env = process.env,
  }: Pick<Core, 'platform' | 'home' | 'settings' | 'owner'> &
    Pick<UserCommandFacts, 'windows'> & { readonly env?: NodeJS.ProcessEnv },
  neighbours: AgentNeighbours,
): AgentRuntime {
  const terminal = createTerminalStream();
  const workspaces = createWorkspaces(home);
  const { stopShells, ...shells } = createShellCalls({
    home,
    facts: { platform, env, helpers: neighbours },
    workspaces,
    terminal,
    neighbours,
  });
  const paths = createPathPolicy(home, platform, env);
  const skillsFolder = createSkillsFolder({
    ...{ platform, env, settings, owner, neighbours },
    root: paths.skillsRoot,
    isBusy: () => neighbours.anyRunsActive() || shells.hasRunningShells(),
  });
  const stoppedRuns = new Set<string>();

  const hands: AgentHands = {
    platform,
    home,
    env,
    ...neighbours,
    ...paths,
    skillsFolder,
    ...createProjectRoots(settings),
    ...createPython(platform, env, neighbours.runProcess),
    ...createUserCommands({ settings, windows }),
    ...workspaces,
    ...terminal,
    ...shells,
    refuseWhenStopped(runId) {
      if (owner.ended) throw new ToolError('cancelled', 'Dolva is quitting.');
      if (stoppedRuns.has(runId)) throw new ToolError('cancelled', 'The run was stopped.');
    },
  };

  const cancelRunChildren = (runId?: string): void => {
    // A call of the run may still be on its way from the service.
    if (runId) stoppedRuns.add(runId);
    neighbours.cancelPermissionWaits(runId);
    stopShells(runId);
  };

  const { forgetResults, ...toolCalls } = createToolCalls(hands);
  owner.own(() => {
    cancelRunChildren();
    forgetResults();
  });
  return { ...hands, ...toolCalls, cancelRunChildren, indexProjectSources };
}
