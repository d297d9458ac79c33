import type { ToolWords } from '../../../shared/records/tools';
import type { App } from '../../app';
import type { ModelLook } from '../../models/modelLook/modelLook';
import type { Desktop } from '../../os/desktop';
import type { RunProcess } from '../../os/process';
import type { Python } from '../../os/python';
import type { CadPlugins } from '../../plugins';
import type { PathPolicy } from '../paths/pathPolicy';
import type { ProjectRoots } from '../projectRoots';
import type { AskForRun } from '../runRequests';
import type { ShellCalls } from '../shell/shellCalls';
import type { SkillsFolder } from '../skills/SkillsFolder';
import type { TerminalStream } from '../terminalStream';
import type { UserCommands } from '../userCommands/userCommands';
import type { Workspaces } from '../workspace';
import type { IndexReading } from './modelIndex/findModel';
import type { ToolCall, ToolPayload } from './toolCall';

/** What the agent's tools work with, by subject. */
export interface ToolServices {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  /** What the core itself was started with. */
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** Throws `cancelled` once the run was stopped or the app is quitting. */
  refuseWhenStopped(runId: string): void;

  readonly paths: PathPolicy;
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

/** Does the work of one kind of tool call. What it throws becomes the call's failure. */
export type ToolWorker = (payload: ToolPayload, call: ToolCall, services: ToolServices) => Promise<unknown>;

export interface FunctionToolResult {
  readonly output: unknown;
  /** Data URLs or Base64 texts of PNG pictures. */
  readonly images?: readonly string[];
}

/** Does the work of one named function, given its arguments. */
export type FunctionTool<Argument extends string = string> = (
  args: ToolPayload<Argument>,
  call: ToolCall,
  services: ToolServices,
) => Promise<FunctionToolResult>;

/** A function that the agent calls by name, with what the chat says of it. */
export interface AgentTool extends ToolWords {
  readonly run: FunctionTool;
  /**
   * It changes nothing, or only what this process knows or throws away at its start, so that an old answer is
   * worth less than a new one.
   */
  readonly repeatable?: true;
  /** Its results may hold pictures, of which only the latest are kept. */
  readonly pictures?: true;
}

/** Shows the user in a line what the tool does. */
export function logLine(text: string, { id, context, window }: ToolCall, services: ToolServices): void {
  services.terminal.logToolLine(window, id, context.run_id, text);
}
