import type { ChangeSource } from '../../shared/cad/live';
import type { Backend } from '../backend';
import type { AgentWork } from '../cad/AgentWork';
import type { RunProcess } from '../os/process';

/** What the link to Revit has to know about this machine. */
export interface RevitFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** Provides the extension for Revit. */
  readonly backend: Pick<Backend, 'askBackend'>;
  /** Knows in which documents the agent is working. */
  readonly agentWork: AgentWork;
  /** Ports to search for running Revits: `REVIT_PORTS`, except in tests. */
  readonly ports: readonly number[];
  /** Whether the user has turned on the extension inside Revit. */
  readonly isPluginEnabled: () => boolean;
  /** Called after every change, so that the document's index is updated. */
  readonly noteModelChanged: (path: string, source: ChangeSource) => void;
}
