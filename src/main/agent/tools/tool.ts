import type { ToolWords } from '../../../shared/records/tools';
import type { App } from '../../app';
import type { Desktop } from '../../os/desktop';
import type { RunProcess } from '../../os/process';
import type { Python } from '../../os/python';
import type { CadPlugins } from '../../plugins';
import type { ProjectRoots } from '../../projectFolders/projectRoots';
import type { PathPolicy } from '../paths/pathPolicy';
import type { AskForRun } from '../runRequests';
import type { ShellCalls } from '../shell/shellCalls';
import type { SkillsFolder } from '../skills/SkillsFolder';
import type { TerminalStream } from '../terminalStream';
import type { UserCommands } from '../userCommands/userCommands';
import type { Workspaces } from '../workspace';
import type { SeenFiles } from './files/SeenFiles';
import type { IndexReading } from './modelIndex/findModel';
import type { ModelLook } from './modelLook/modelLook';
import type { ToolCall, ToolPayload } from './toolCall';

/** Services that the agent's tools use, by subject. */
export interface ToolServices {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  /** Environment that the core itself was started with. */
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** Throws `cancelled` if the run has been stopped or the app is quitting. */
  refuseWhenStopped(runId: string): void;

  readonly paths: PathPolicy;
  readonly seenFiles: SeenFiles;
  readonly projectRoots: ProjectRoots;
  readonly workspaces: Workspaces;
  readonly shells: ShellCalls;
  readonly terminal: TerminalStream;
  readonly python: Python;
  readonly skills: SkillsFolder;
  readonly userCommands: UserCommands;

  readonly app: Pick<App, 'openPath'>;
  readonly askForRun: AskForRun;
  readonly desktop: Desktop;
  readonly plugins: CadPlugins;
  readonly modelIndex: IndexReading;
  readonly modelLook: Pick<ModelLook, 'requestModelLook'>;
}

/** Runs one kind of tool call. Errors are returned as the result of the call. */
export type ToolWorker = (payload: ToolPayload, call: ToolCall, services: ToolServices) => Promise<unknown>;

export interface FunctionToolResult {
  readonly output: unknown;
  /** PNG images as data URLs or Base64. */
  readonly images?: readonly string[];
}

/** Runs a function that the agent calls by name. */
export type FunctionTool<Argument extends string = string> = (
  args: ToolPayload<Argument>,
  call: ToolCall,
  services: ToolServices,
) => Promise<FunctionToolResult>;

/** A function that the agent calls by name, with the texts that the chat shows for it. */
export interface AgentTool extends ToolWords {
  readonly run: FunctionTool;
  /**
   * Whether a call may run again if its result got lost. Set for tools that change nothing, or only state that
   * this process loses when it ends.
   */
  readonly repeatable?: true;
  /** Whether the results may contain images. Only the latest images are kept in memory. */
  readonly pictures?: true;
}

/** Shows the user a line about what the tool does. */
export function logLine(text: string, { id, context, window }: ToolCall, services: ToolServices): void {
  services.terminal.logToolLine(window, id, context.run_id, text);
}
