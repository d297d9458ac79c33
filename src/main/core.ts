import type { Owner } from '../shared/lifecycle';
import type { DesktopShell } from '../shell/shell';
import type { Agent } from './agent/agent';
import type { RunRegistry } from './agent/runRegistry';
import type { Sync } from './agent/sync/sync';
import type { ModelLook } from './agent/tools/modelLook/modelLook';
import type { AnswerLog } from './answers';
import type { App } from './app';
import type { Archicad } from './archicad/archicad';
import type { Backend } from './backend';
import type { Explorer } from './explorer/explorer';
import type { Files } from './files/files';
import type { ModelIndex } from './modelIndex/modelIndex';
import type { Models } from './models/models';
import type { Desktop } from './os/desktop';
import type { Plugins } from './plugins';
import type { ProjectFolders } from './projectFolders/projectFolders';
import type { Revit } from './revit/revit';
import type { Rhino } from './rhino/rhino';
import type { SettingsStore } from './settings';
import type { Terminals } from './terminals/terminals';
import type { UnsentMessages } from './unsent';
import type { Updates } from './updates/updates';
import type { MainWindows } from './windows';

/**
 * The parts of the core, by subject. `start.ts` creates them and passes each part what it needs; no part
 * depends on this record.
 */
export interface Core {
  readonly shell: DesktopShell;
  /** Ends when the process quits. Register everything here that lives as long as the core. */
  readonly owner: Owner;
  readonly settings: SettingsStore;
  readonly windows: MainWindows;
  readonly unsent: UnsentMessages;
  readonly answers: AnswerLog;
  readonly backend: Backend;
  readonly app: App;
  readonly files: Files;
  readonly explorer: Explorer;
  readonly projectFolders: ProjectFolders;
  readonly terminals: Terminals;
  readonly updates: Updates;

  readonly agent: Agent;
  readonly runs: RunRegistry;
  readonly sync: Sync;
  readonly desktop: Desktop;

  readonly models: Models;
  readonly modelIndex: ModelIndex;
  readonly modelLook: ModelLook;
  readonly plugins: Plugins;
  readonly archicad: Archicad;
  readonly revit: Revit;
  readonly rhino: Rhino;
}

/** The links to the CAD programs. */
export type CadLinks = Pick<Core, 'archicad' | 'revit' | 'rhino'>;
