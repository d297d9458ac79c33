import type { Backend } from '../backend';
import type { Desktop } from '../os/desktop';
import type { RunProcess } from '../os/process';
import type { CadPlugins } from '../plugins';

/** What the agent's tools use of the parts of the core that stand beside them. */
export interface AgentNeighbours extends Omit<Desktop, 'handlers' | 'stop'>, Pick<Backend, 'askBackend'> {
  readonly runProcess: RunProcess;
  /** Opens a file in the program that it is for. Answers the empty text, or why it could not be opened. */
  openPath(path: string): Promise<string>;
  plugins(): CadPlugins;
  anyRunsActive(): boolean;
  /** Whether Revit still loads Dolva's extension from where earlier versions kept it, among the scripts. */
  keepRevitExtension(): boolean;
}
