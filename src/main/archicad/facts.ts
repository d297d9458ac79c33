import type { ChangeSource } from '../../shared/cad/live';
import type { ShellDialogs } from '../../shell/shell';
import type { AgentWork } from '../cad/AgentWork';
import type { RunProcess } from '../os/process';

/** Facts about the machine, and what the link to Archicad gets from the rest of the core. */
export interface ArchicadFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** Opens a file in its default program. Returns an empty text, or an error message. */
  readonly openWithSystem: (path: string) => Promise<string>;
  readonly dialogs: ShellDialogs;
  /** Finds the projects that the agent is working in. */
  readonly agentWork: AgentWork;
  /** Called after each change of a project, so that its index can be updated. */
  readonly noteModelChanged: (path: string, source: ChangeSource) => void;
}
