import type {
  ArchicadAddonStatus,
  ArchicadCallAnswer,
  ArchicadProjectRequest,
  ArchicadUndoState,
  ArchicadViewAnswer,
  CadAnswer,
  CadRequest,
  JournalLine,
  LiveState,
  OpsBatch,
} from '../../shared/records/cad';
import type { PrepareOptions, PrepareResult } from '../../shared/records/models';
import type { ShellPage } from '../../shell/shell';
import type { PrepareProgressListener } from './modelPreparation';
import { offlineState } from './offlineState';

/** What an export of the 3D model asks of the link. */
export interface ArchicadExportServices {
  /** Finds or starts the Archicad that has the project open, which may take minutes. */
  ensureArchicadDocument(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
  ): Promise<
    | { readonly ok: true; readonly instance: { readonly port: number } }
    | { readonly ok: false; readonly result: PrepareResult }
  >;
  cancelArchicadOpen(path: string): void;
  /** Waits while a run of the agent works in the project; false when that took too long or was cancelled. */
  waitForArchicadRun(path: string, progress: PrepareProgressListener, signal: AbortSignal): Promise<boolean>;
  /** One task at a time for each Archicad. */
  withArchicadLock<Result>(port: number, task: () => Promise<Result>): Promise<Result>;
  /** A request to Archicad's own JSON interface. */
  archicadCall(port: number, request: CadRequest, timeoutMs: number): Promise<unknown>;
  /** What the project's surfaces look like, to be written beside the exported IFC file. */
  readSurfaceSource(port: number, ifcPath: string): Promise<unknown>;
  writeSurfaces(folder: string, source: unknown, progress: PrepareProgressListener): Promise<void>;
}

/** The link to the running Archicads and the add-on inside them. */
export interface ArchicadServices extends ArchicadExportServices {
  archicadAddonStatus(userData: string, enabled: boolean): ArchicadAddonStatus;
  /** The running Archicads whose add-on answers. */
  archicadAddonsLoaded(): Promise<readonly unknown[]>;
  /** Throws when it fails. */
  enableArchicadAddon(options: {
    readonly userData: string;
    readonly resolveConflicts: boolean;
  }): Promise<ArchicadAddonStatus>;
  /** Throws when it fails. */
  disableArchicadAddon(options: { readonly userData: string }): Promise<ArchicadAddonStatus>;
  /** Why the project could not be opened; null when it was. */
  showInArchicad(path: string): Promise<string | null>;
  prepareArchicadPlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions,
  ): Promise<PrepareResult>;
  cancelArchicadPlan(path: string): void;
  watchArchicadProject(path: string, page: ShellPage): Promise<LiveState>;
  unwatchArchicadProject(path: string, page: ShellPage): void;
  readArchicadViewDatabase(
    path: string,
    view: string,
    force: boolean,
    fresh: boolean,
  ): Promise<ArchicadViewAnswer>;
  archicadReadCall(request: CadRequest): Promise<ArchicadCallAnswer>;
  archicadUiCall(path: string, request: CadRequest): Promise<ArchicadCallAnswer>;
  archicadDocuments(): Promise<readonly CadRequest[]>;
  readJournalTail(path: string, limit: number): Promise<readonly JournalLine[]>;
  runArchicadOps(path: string, request: OpsBatch): Promise<CadAnswer>;
  undoArchicadStep(path: string, options: { readonly force?: boolean }): Promise<CadAnswer>;
  redoArchicadStep(path: string): Promise<CadAnswer>;
  archicadUndoStateOf(path: string): Promise<ArchicadUndoState>;
  saveArchicadProject(path: string): Promise<CadAnswer>;
  /** The page's window carries the file dialogs. */
  archicadProjectFileAction(
    page: ShellPage,
    path: string,
    request: ArchicadProjectRequest,
  ): Promise<CadAnswer>;
}

const MESSAGE = 'The link to Archicad is not available yet.';
const OFFLINE = { status: 'offline', message: MESSAGE } as const;
const REFUSED = { ok: false, code: 'offline', message: MESSAGE } as const;
const refuse = () => Promise.reject(new Error(MESSAGE));

export function standInArchicad(): ArchicadServices {
  return {
    archicadAddonStatus: (_userData, enabled) => ({
      enabled,
      installed: false,
      version: '',
      libraryPath: '',
      copies: [],
      skillsUpdated: false,
      conflicts: [],
      loaded: [],
      error: null,
    }),
    archicadAddonsLoaded: async () => [],
    enableArchicadAddon: () => Promise.reject(new Error('The Archicad plugin is not available yet.')),
    disableArchicadAddon: () => Promise.reject(new Error('The Archicad plugin is not available yet.')),
    showInArchicad: async () => "Projects can't be opened in Archicad from here yet.",
    ensureArchicadDocument: async (path) => ({
      ok: false,
      result: { status: 'failed', app: 'archicad', path, message: MESSAGE },
    }),
    cancelArchicadOpen: () => {},
    waitForArchicadRun: async () => true,
    withArchicadLock: (_port, task) => task(),
    archicadCall: refuse,
    readSurfaceSource: refuse,
    writeSurfaces: refuse,
    prepareArchicadPlan: async (path) => ({ status: 'failed', app: 'archicad', path, message: MESSAGE }),
    cancelArchicadPlan: () => {},
    watchArchicadProject: async (path) => offlineState(path, MESSAGE),
    unwatchArchicadProject: () => {},
    readArchicadViewDatabase: async () => REFUSED,
    archicadReadCall: async () => REFUSED,
    archicadUiCall: async () => REFUSED,
    archicadDocuments: async () => [],
    readJournalTail: async () => [],
    runArchicadOps: async () => OFFLINE,
    undoArchicadStep: async () => OFFLINE,
    redoArchicadStep: async () => OFFLINE,
    archicadUndoStateOf: async () => ({
      canUndo: false,
      canRedo: false,
      undoLabel: null,
      redoLabel: null,
      undoChanged: false,
      undoBlocked: false,
    }),
    saveArchicadProject: async () => OFFLINE,
    archicadProjectFileAction: async () => OFFLINE,
  };
}
