import { createHash } from 'node:crypto';
import { join } from 'node:path';
import type {
  CadAnswer,
  CadRequest,
  JournalLine,
  LiveState,
  OpsBatch,
  RhinoPluginStatus,
} from '../../shared/records/cad';
import type { PrepareResult } from '../../shared/records/models';
import type { ShellPage } from '../../shell/shell';
import type { PrepareProgressListener } from './modelPreparation';
import { offlineState } from './offlineState';

export type RhinoEditKind = 'undo' | 'redo' | 'save' | 'command';

/** The link to the running Rhinos and the plug-in inside them. */
export interface RhinoServices {
  rhinoPluginStatus(enabled: boolean): Promise<RhinoPluginStatus>;
  /** A Rhino that can't take the plug-in is told in the answer's `error`; other failures throw. */
  installRhinoPlugin(): Promise<RhinoPluginStatus>;
  removeRhinoPlugin(): Promise<RhinoPluginStatus>;
  watchRhinoDocument(path: string, page: ShellPage): Promise<LiveState>;
  unwatchRhinoDocument(path: string, page: ShellPage): void;
  prepareRhino3D(path: string, progress: PrepareProgressListener, force: boolean): Promise<PrepareResult>;
  patchRhino3D(path: string): Promise<CadAnswer>;
  readRhinoPackage(path: string): Promise<CadAnswer>;
  openInRhino(path: string, options: CadRequest): Promise<CadAnswer>;
  rhinoReadCall(path: string, route: string, body: CadRequest): Promise<CadAnswer>;
  rhinoUiCall(path: string, route: string, body: CadRequest): Promise<CadAnswer>;
  rhinoEditCall(
    path: string,
    route: RhinoEditKind,
    body: CadRequest,
    kind: RhinoEditKind,
  ): Promise<CadAnswer>;
  rhinoOpsCall(path: string, batch: OpsBatch): Promise<CadAnswer>;
  readRhinoJournal(path: string, limit?: number): Promise<readonly JournalLine[]>;
  /** The folder of everything kept about a document. */
  rhinoCacheDirFor(path: string): string;
}

const MESSAGE = 'The link to Rhino is not available yet.';
const OFFLINE = { status: 'offline', message: MESSAGE } as const;

export function standInRhino(home: string): RhinoServices {
  return {
    rhinoPluginStatus: async (enabled) => ({
      enabled,
      installed: false,
      version: null,
      installedVersion: null,
      rhino: false,
      packagePath: '',
      restartRequired: false,
      bridge: { running: false, version: null, port: null },
    }),
    installRhinoPlugin: () => Promise.reject(new Error('The Rhino plugin is not available yet.')),
    removeRhinoPlugin: () => Promise.reject(new Error('The Rhino plugin is not available yet.')),
    watchRhinoDocument: async (path) => offlineState(path, MESSAGE),
    unwatchRhinoDocument: () => {},
    prepareRhino3D: async (path) => ({
      status: 'failed',
      app: 'rhino',
      path,
      message: "Rhino models can't be read yet.",
    }),
    patchRhino3D: async () => OFFLINE,
    readRhinoPackage: async () => ({ status: 'failed', message: "Rhino models can't be read yet." }),
    openInRhino: async () => ({
      status: 'failed',
      message: "Models can't be opened in Rhino from here yet.",
    }),
    rhinoReadCall: async () => OFFLINE,
    rhinoUiCall: async () => OFFLINE,
    rhinoEditCall: async () => OFFLINE,
    rhinoOpsCall: async () => OFFLINE,
    readRhinoJournal: async () => [],
    rhinoCacheDirFor: (path) => {
      const digest = createHash('sha1').update(path.toLowerCase()).digest('hex');
      return join(home, 'Dolva', 'models', `rhino-${digest}`);
    },
  };
}
