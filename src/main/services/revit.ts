import type {
  CadAnswer,
  CadRequest,
  JournalLine,
  LiveNotice,
  LiveState,
  RevitCallAnswer,
  RevitPluginStatus,
} from '../../shared/records/cad';
import type { PrepareOptions, PrepareResult } from '../../shared/records/models';
import type { ShellPage } from '../../shell/shell';
import type { PrepareProgressListener } from './modelPreparation';
import { offlineState } from './offlineState';

/** One running Revit with Dolva's bridge in it. */
export interface RevitInstance {
  readonly port: number;
  readonly documents: readonly CadRequest[];
}

export type RevitEditKind = 'ops' | 'undo' | 'redo' | 'save';

/** The link to the running Revits and the extension inside them. */
export interface RevitServices {
  /** Whether Revit no longer loads Dolva's extension from where earlier versions kept it. */
  revitExtensionRetirable(): boolean;
  readRevitPluginStatus(userData: string, enabled: boolean): Promise<RevitPluginStatus>;
  /** Throws when it fails. */
  enableRevitPlugin(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  /** Throws when it fails. */
  disableRevitPlugin(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  prepareRevitPlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions & { readonly sender: ShellPage },
  ): Promise<PrepareResult>;
  prepareRevit3D(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
    force: boolean,
  ): Promise<PrepareResult>;
  cancelRevitPrepare(path: string): void;
  watchRevitDocument(path: string, page: ShellPage): Promise<LiveState>;
  unwatchRevitDocument(path: string, page: ShellPage): Promise<void>;
  patchRevit3D(path: string): Promise<CadAnswer>;
  prepareRevitViewPlan(path: string, request: CadRequest, force: boolean): Promise<CadAnswer>;
  listRevitInstances(): Promise<readonly RevitInstance[]>;
  /** The running Revit that has the document open. */
  findRevitHolder(path: string): Promise<{ readonly port: number } | null>;
  syncRevitLevels(
    path: string,
    port: number,
    onPatch: (patch: Omit<LiveNotice, 'path'>) => void,
  ): Promise<unknown>;
  revitReadCall(request: CadRequest): Promise<RevitCallAnswer>;
  revitEditCall(
    path: string,
    route: RevitEditKind,
    body: CadRequest,
    kind: RevitEditKind,
    elementIds: readonly number[],
    label: string,
  ): Promise<CadAnswer>;
  revitUiCall(path: string, request: CadRequest): Promise<RevitCallAnswer>;
  /** The element ids that a batch touches. */
  revitOpIds(operations: readonly CadRequest[]): readonly number[];
  /** Null for a document that nobody watches. */
  revitLiveState(path: string): { readonly port: number | null; readonly revision: string | null } | null;
  readRevitJournal(path: string, limit?: number): Promise<readonly JournalLine[]>;
}

const MESSAGE = 'The link to Revit is not available yet.';
const OFFLINE = { status: 'offline', message: MESSAGE } as const;
const REFUSED = { ok: false, code: 'offline', status: 0, message: MESSAGE } as const;

export function standInRevit(): RevitServices {
  return {
    revitExtensionRetirable: () => true,
    readRevitPluginStatus: async (_userData, enabled) => ({
      enabled,
      installed: false,
      version: '',
      pyrevit: { installed: false, version: null, cli: null, installedBy: null },
      libraryPath: '',
      extensionPath: '',
      revits: [],
      routes: { host: null, port: null, enabled: false },
      bridge: null,
      restartRequired: false,
      skillsUpdated: false,
      error: null,
    }),
    enableRevitPlugin: () => Promise.reject(new Error('The Revit plugin is not available yet.')),
    disableRevitPlugin: () => Promise.reject(new Error('The Revit plugin is not available yet.')),
    prepareRevitPlan: async (path) => ({ status: 'failed', app: 'revit', path, message: MESSAGE }),
    prepareRevit3D: async (path) => ({ status: 'failed', app: 'revit', path, message: MESSAGE }),
    cancelRevitPrepare: () => {},
    watchRevitDocument: async (path) => offlineState(path, MESSAGE),
    unwatchRevitDocument: async () => {},
    patchRevit3D: async () => OFFLINE,
    prepareRevitViewPlan: async () => OFFLINE,
    listRevitInstances: async () => [],
    findRevitHolder: async () => null,
    syncRevitLevels: async () => null,
    revitReadCall: async () => REFUSED,
    revitEditCall: async () => OFFLINE,
    revitUiCall: async () => REFUSED,
    revitOpIds: () => [],
    revitLiveState: () => null,
    readRevitJournal: async () => [],
  };
}
