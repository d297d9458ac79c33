import type { Owner } from '../../shared/lifecycle';
import type { ProjectListing, ProjectListingRequest } from '../../shared/records/tools';
import { textOf, textsOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import { createPython, type Python } from '../os/python';
import { ToolError } from '../os/toolError';
import type { SettingsStore } from '../settings';
import { indexProjectSources } from './listing/indexProjectSources';
import type { AgentNeighbours } from './neighbours';
import { createPathPolicy, type PathPolicy } from './paths/pathPolicy';
import { createProjectRoots, type ProjectRoots } from './projectRoots';
import { createShellCalls, type ShellCalls } from './shell/shellCalls';
import { createSkillsFolder } from './skills/createSkillsFolder';
import type { SkillsFolder } from './skills/SkillsFolder';
import { createTerminalStream, type TerminalStream } from './terminalStream';
import { createToolCalls, type ToolCalls } from './tools/toolCalls';
import { createUserCommands, type UserCommandFacts, type UserCommands } from './userCommands/userCommands';
import { createWorkspaces, type Workspaces } from './workspace';

/** What the tools of the agent work with. */
export interface AgentHands
  extends AgentNeighbours,
    PathPolicy,
    ProjectRoots,
    Python,
    ShellCalls,
    TerminalStream,
    UserCommands,
    Workspaces {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  /** What the core itself was started with. */
  readonly env: NodeJS.ProcessEnv;
  readonly skillsFolder: SkillsFolder;
  /** Throws `cancelled` once the run was stopped or the app is quitting. */
  refuseWhenStopped(runId: string): void;
}

/** Everything that the hosted agent can do on this machine. */
export interface Agent extends AgentHands, ToolCalls {
  readonly handlers: HandlersOf<'agent'>;
  /** Stops the tools of one run; without a run id, those of every run. */
  cancelRunChildren(runId?: string): void;
  indexProjectSources(request: ProjectListingRequest): Promise<ProjectListing>;
  /** Ends what its tools have started, and takes the delivered scripts away. */
  stop(): void;
}

export interface AgentFacts extends UserCommandFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly settings: SettingsStore;
  readonly owner: Owner;
  readonly env?: NodeJS.ProcessEnv;
}

export function createAgent(
  { platform, home, settings, windows, owner, env = process.env }: AgentFacts,
  neighbours: AgentNeighbours,
): Agent {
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
  const agent: Omit<Agent, 'handlers'> = {
    ...hands,
    ...toolCalls,
    cancelRunChildren,
    indexProjectSources,
    stop() {
      cancelRunChildren();
      skillsFolder.clearForQuit();
    },
  };
  return {
    ...agent,
    handlers: {
      TOOL_EXEC: ({ window }, request) => agent.execToolCall(request, window),
      TOOL_CANCEL_ALL: (_caller, runId) => agent.cancelRunChildren(runId),
      TOOL_RUN_ENDED: (_caller, runId) => {
        if (typeof runId === 'string' && runId !== '') neighbours.releaseRunLeases(runId);
      },

      WORKSPACE_ENSURE: (_caller, chatId) => agent.ensureChatWorkspace(chatId),
      WORKSPACE_ENSURE_SUBAGENT: (_caller, base, subagentId, folder) =>
        agent.ensureSubagentFolder(base, subagentId, typeof folder === 'string' ? folder : undefined),
      PROJECT_INDEX: (_caller, request) => agent.indexProjectSources(request),
      PROJECT_SET_ROOTS: (_caller, projectId, roots) => agent.setProjectRoots(projectId, roots),

      USER_COMMANDS_GET: () => agent.readUserCommands(),
      USER_COMMANDS_SAVE: (_caller, command, options) =>
        agent.saveUserCommand(command, { replace: options?.replace === true }),
      USER_COMMANDS_DELETE: (_caller, id) => agent.deleteUserCommand(textOf(id)),
      USER_COMMANDS_SET_ACTIVE: (_caller, scope, ids) =>
        agent.setActiveUserCommands(textOf(scope), textsOf(ids)),
    },
  };
}
