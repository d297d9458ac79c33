import { Notice, type Owner } from '../../shared/lifecycle';
import { fieldsOf, textOr, textsOf } from '../../shared/read';
import type { App } from '../app';
import type { Backend } from '../backend';
import { textOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { Desktop } from '../os/desktop';
import type { RunProcess } from '../os/process';
import { createPython } from '../os/python';
import { ToolError } from '../os/toolError';
import type { CadPlugins } from '../plugins';
import { createProjectRoots } from '../projectFolders/projectRoots';
import type { SettingsStore } from '../settings';
import { type DeletionNeeds, discardChats } from './discardChats';
import { indexProjectSources } from './listing/indexProjectSources';
import { createPathPolicy } from './paths/pathPolicy';
import type { RunRegistry } from './runRegistry';
import { createRunRequests } from './runRequests';
import { createShellCalls } from './shell/shellCalls';
import { createSkillsFolder } from './skills/createSkillsFolder';
import { createTerminalStream } from './terminalStream';
import { CallJournal } from './tools/CallJournal';
import { SeenFiles } from './tools/files/SeenFiles';
import { TOOL_WORDS } from './tools/functionTools';
import { removeOldFormerFiles } from './tools/patch/formerFiles';
import type { ToolServices } from './tools/tool';
import { createToolCalls, type ToolCalls } from './tools/toolCalls';
import { createUserCommands, type UserCommandFacts } from './userCommands/userCommands';
import { createWorkspaces } from './workspace';

const DAY_MS = 24 * 60 * 60_000;

/** Runs the tools that the agent calls on this computer. */
export interface Agent extends ToolCalls {
  readonly handlers: HandlersOf<'agent'>;
  readonly services: ToolServices;
  /** Stops the tools of one run, or of all runs if no run id is given. */
  cancelRunChildren(runId?: string): void;
  /** Starts maintaining the downloaded scripts. */
  start(): void;
  /** Ends everything that tools have started, and removes the downloaded scripts. */
  stop(): void;
}

export interface AgentNeeds
  extends UserCommandFacts,
    Pick<DeletionNeeds, 'moveToTrash' | 'unsent' | 'answers'> {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly userData: string;
  readonly env: NodeJS.ProcessEnv;
  readonly settings: SettingsStore;
  readonly owner: Owner;
  readonly runProcess: RunProcess;
  readonly app: Pick<App, 'openPath'>;
  readonly backend: Pick<Backend, 'askBackend' | 'onAccessToken'>;
  readonly desktop: Desktop;
  readonly plugins: CadPlugins;
  readonly modelIndex: ToolServices['modelIndex'];
  readonly modelLook: ToolServices['modelLook'];
  readonly runs: Pick<RunRegistry, 'anyRunsActive' | 'windowShowing' | 'onAbandoned'>;
  /**
   * Whether Revit still loads Dolva's extension from the scripts folder, where earlier versions installed it.
   */
  readonly keepRevitExtension: () => boolean;
}

export function createAgent(needs: AgentNeeds): Agent {
  const { platform, home, env, settings, owner, runProcess, backend, desktop, runs } = needs;
  const { permissions, helper } = desktop;
  const terminal = createTerminalStream();
  const workspaces = createWorkspaces(home);
  const projectRoots = createProjectRoots(settings);
  const userCommands = createUserCommands(needs);
  const facts = { platform, env, helper };
  const paths = createPathPolicy(home, needs.userData, platform, env);
  const endedRuns = new Set<string>();
  const hasEnded = (runId: string) => endedRuns.has(runId);
  const refuseWhenStopped = (runId: string): void => {
    if (owner.ended) throw new ToolError('cancelled', 'Dolva is quitting.');
    if (hasEnded(runId)) throw new ToolError('cancelled', 'The run was stopped.');
  };
  const { stopShells, ...shells } = createShellCalls({
    home,
    userData: needs.userData,
    facts,
    paths,
    workspaces,
    terminal,
    permissions,
    runs,
    hasEnded,
    refuseWhenStopped,
    onJobs: () => tellJobs(),
  });
  /** Shows the user what still runs, with a way to stop it. */
  const tellJobs = () => {
    const jobs = shells.jobs();
    for (const { page } of needs.windows.mainWindows()) page.push('TOOL_JOBS_CHANGED', jobs);
  };
  const onRunStopped = new Notice<[runId?: string]>();
  const askForRun = createRunRequests({ backend, onRunStopped, refuseWhenStopped });
  const skills = createSkillsFolder({
    ...needs,
    askForRun,
    root: paths.skillsRoot,
    isBusy: () => runs.anyRunsActive() || shells.hasRunningShells(),
  });

  const services: ToolServices = {
    platform,
    home,
    env,
    runProcess,
    askForRun,
    desktop,
    app: needs.app,
    plugins: needs.plugins,
    modelIndex: needs.modelIndex,
    modelLook: needs.modelLook,
    paths,
    seenFiles: new SeenFiles(),
    projectRoots,
    workspaces,
    shells,
    terminal,
    skills,
    userCommands,
    python: createPython(platform, env, runProcess),
    refuseWhenStopped,
  };

  /** Ends everything that a run does, except its commands. */
  const endRun = (runId?: string): void => {
    // Remembered, because a tool call of the run may still arrive from the service.
    if (runId) endedRuns.add(runId);
    onRunStopped.emit(runId);
    permissions.cancelPermissionWaits(runId);
  };

  const cancelRunChildren = (runId?: string): void => {
    endRun(runId);
    stopShells(runId);
  };

  // The run may still go on in the service, so only what works on this computer ends.
  owner.own(
    runs.onAbandoned.on((runId) => {
      if (!endedRuns.has(runId)) stopShells(runId);
    }),
  );
  // The pages stop their runs as well, but may take a while.
  owner.own(desktop.computer.onKilled.on(() => cancelRunChildren()));

  const journal = new CallJournal(needs.userData);
  const { forgetResults, ...toolCalls } = createToolCalls(services, journal);
  owner.own(() => {
    cancelRunChildren();
    forgetResults();
  });

  const removeOldFiles = () => {
    void journal.removeOld();
    void removeOldFormerFiles(home);
  };

  return {
    ...toolCalls,
    services,
    cancelRunChildren,
    start() {
      skills.start();
      removeOldFiles();
      // The app may stay open for weeks.
      const daily = setInterval(removeOldFiles, DAY_MS).unref();
      owner.own(() => clearInterval(daily));
      backend.onAccessToken((token) => {
        if (token === null) skills.signedOut();
      });
    },
    stop() {
      cancelRunChildren();
      skills.clearForQuit();
    },
    handlers: {
      TOOL_WORDS: () => TOOL_WORDS,
      TOOL_EXEC: ({ window }, request) => toolCalls.execToolCall(request, window),
      TOOL_CANCEL_ALL: (_caller, runId) => cancelRunChildren(runId),
      TOOL_RUN_ENDED: (_caller, runId) => {
        if (typeof runId !== 'string' || runId === '') return;
        endRun(runId);
        desktop.apps.leases.releaseRunLeases(runId);
        tellJobs();
      },
      TOOL_JOBS: () => shells.jobs(),

      WORKSPACE_ENSURE: (_caller, chatId) => workspaces.ensureChatWorkspace(chatId),
      WORKSPACE_ENSURE_SUBAGENT: (_caller, base, subagentId, folder) =>
        workspaces.ensureSubagentFolder(base, subagentId, textOr(folder, undefined)),
      WORKSPACE_DISCARD: (_caller, deleted) => {
        const { chatIds, runIds, projectId, pictures } = fieldsOf(deleted);
        for (const id of textsOf(runIds)) cancelRunChildren(id);
        return discardChats(
          { ...needs, workspaces },
          {
            chatIds: textsOf(chatIds),
            runIds: textsOf(runIds),
            projectId: textOr(projectId, null),
            pictures: textsOf(pictures),
          },
        );
      },
      PROJECT_INDEX: (_caller, request) => indexProjectSources(request),
      PROJECT_SET_ROOTS: (_caller, projectId, roots) => projectRoots.set(projectId, roots),
      PROJECT_CHOOSE_ROOT: (_caller, projectId, root) => projectRoots.choose(textOf(projectId), textOf(root)),

      USER_COMMANDS_GET: () => userCommands.read(),
      USER_COMMANDS_SAVE: (_caller, command, options) =>
        userCommands.save(command, { replace: options?.replace === true }),
      USER_COMMANDS_DELETE: (_caller, id) => userCommands.remove(textOf(id)),
      USER_COMMANDS_SET_ACTIVE: (_caller, scope, ids) => userCommands.setActive(textOf(scope), textsOf(ids)),
    },
  };
}
