import type { ChangeSource } from '../../shared/cad/live';
import type { AgentWork } from '../cad/AgentWork';
import type { RunProcess } from '../os/process';

/** What the link to Rhino has to know about this machine. */
export interface RhinoFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** Knows in which documents the agent is working. */
  readonly agentWork: AgentWork;
  /** Ports to search for running Rhinos: `RHINO_PORTS`, except in tests. */
  readonly ports: readonly number[];
  /**
   * Folder with the Rhino plugin that came with the app, in a subfolder named after its version. It may be
   * missing.
   */
  readonly shippedPlugin: string;
  /** Called after every change, so that the document's index is updated. */
  readonly noteModelChanged: (path: string, source: ChangeSource) => void;
}
