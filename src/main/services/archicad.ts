import type { ArchicadLiveState } from '../../shared/cad/archicad/link';
import type {
  ArchicadAddonStatus,
  ArchicadCallAnswer,
  ArchicadProjectRequest,
  ArchicadUndoState,
  ArchicadViewAnswer,
  CadAnswer,
  CadRequest,
  JournalLine,
  OpsBatch,
} from '../../shared/records/cad';
import type { PrepareOptions, PrepareResult } from '../../shared/records/models';
import type { ShellPage } from '../../shell/shell';
import { limitOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { PrepareProgressListener } from '../models/prepareRequest';

/** What an export of the 3D model asks of the link. */
export interface ArchicadExports {
  /** Finds or starts the Archicad that has the project open, which may take minutes. */
  ensureDocument(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
  ): Promise<
    | { readonly ok: true; readonly instance: { readonly port: number } }
    | { readonly ok: false; readonly result: PrepareResult }
  >;
  cancelOpen(path: string): void;
  /** Waits while a run of the agent works in the project; false when that took too long or was cancelled. */
  waitForRun(path: string, progress: PrepareProgressListener, signal: AbortSignal): Promise<boolean>;
  /** One task at a time for each Archicad. */
  withLock<Result>(port: number, task: () => Promise<Result>): Promise<Result>;
  /** A request to Archicad's own JSON interface. */
  request(port: number, request: CadRequest, timeoutMs: number): Promise<unknown>;
  /** What the project's surfaces look like, to be written beside the exported IFC file. */
  readSurfaceSource(port: number, ifcPath: string): Promise<unknown>;
  writeSurfaces(folder: string, source: unknown, progress: PrepareProgressListener): Promise<void>;
}

/** Dolva's add-on inside Archicad. */
export interface ArchicadAddon {
  status(userData: string, enabled: boolean): ArchicadAddonStatus;
  /** The running Archicads whose add-on answers. */
  loaded(): Promise<readonly unknown[]>;
  /** Throws when it fails. */
  enable(options: {
    readonly userData: string;
    readonly resolveConflicts: boolean;
  }): Promise<ArchicadAddonStatus>;
  /** Throws when it fails. */
  disable(options: { readonly userData: string }): Promise<ArchicadAddonStatus>;
}

/** The link to the running Archicads and the add-on inside them. */
export interface Archicad extends ArchicadExports {
  readonly handlers: HandlersOf<'archicad'>;
  readonly addon: ArchicadAddon;
  /** Why the project could not be opened; null when it was. */
  showInArchicad(path: string): Promise<string | null>;
  preparePlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions,
  ): Promise<PrepareResult>;
  cancelPlan(path: string): void;
  watch(path: string, page: ShellPage): Promise<ArchicadLiveState>;
  unwatch(path: string, page: ShellPage): void;
  readView(path: string, view: string, force: boolean, fresh: boolean): Promise<ArchicadViewAnswer>;
  call(request: CadRequest): Promise<ArchicadCallAnswer>;
  ui(path: string, request: CadRequest): Promise<ArchicadCallAnswer>;
  documents(): Promise<readonly CadRequest[]>;
  changes(path: string, limit: number): Promise<readonly JournalLine[]>;
  ops(path: string, request: OpsBatch): Promise<CadAnswer>;
  undo(path: string, options: { readonly force?: boolean }): Promise<CadAnswer>;
  redo(path: string): Promise<CadAnswer>;
  undoState(path: string): Promise<ArchicadUndoState>;
  save(path: string): Promise<CadAnswer>;
  /** The page's window carries the file dialogs. */
  project(page: ShellPage, path: string, request: ArchicadProjectRequest): Promise<CadAnswer>;
  /** Brings the add-on up to date; called at the app's start while it is switched on. */
  start(options: { readonly userData: string }): Promise<void>;
  /** Ends all watches. */
  stop(): Promise<void>;
}

const JOURNAL_LINES = 200;

export function archicadHandlers(archicad: Omit<Archicad, 'handlers'>): HandlersOf<'archicad'> {
  return {
    MODELS_ARCHICAD_WATCH: ({ page }, path) => archicad.watch(path, page),
    MODELS_ARCHICAD_UNWATCH: ({ page }, path) => archicad.unwatch(path, page),
    MODELS_ARCHICAD_VIEW: (_caller, path, view, force, fresh) =>
      archicad.readView(path, view, force === true, fresh === true),

    ARCHICAD_CALL: (_caller, request) => archicad.call(request),
    ARCHICAD_UI: (_caller, path, request) => archicad.ui(path, request),
    ARCHICAD_CHANGES: (_caller, path, limit) => archicad.changes(path, limitOf(limit) ?? JOURNAL_LINES),
    ARCHICAD_DOCUMENTS: () => archicad.documents(),
    ARCHICAD_OPS: (_caller, path, request) => archicad.ops(path, request),
    ARCHICAD_UNDO: (_caller, path, options) => archicad.undo(path, options ?? {}),
    ARCHICAD_REDO: (_caller, path) => archicad.redo(path),
    ARCHICAD_UNDO_STATE: (_caller, path) => archicad.undoState(path),
    ARCHICAD_SAVE: (_caller, path) => archicad.save(path),
    ARCHICAD_PROJECT_FILE: ({ page }, path, request) => archicad.project(page, path, request),
  };
}

const MESSAGE = 'The link to Archicad is not available yet.';
const OFFLINE = { status: 'offline', message: MESSAGE } as const;
const REFUSED = { ok: false, code: 'offline', message: MESSAGE } as const;
const refuse = () => Promise.reject(new Error(MESSAGE));

/** Says of everything that it can't be had. */
export function createArchicad(): Archicad {
  const archicad: Omit<Archicad, 'handlers'> = {
    addon: {
      status: (_userData, enabled) => ({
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
      loaded: async () => [],
      enable: () => Promise.reject(new Error('The Archicad plugin is not available yet.')),
      disable: () => Promise.reject(new Error('The Archicad plugin is not available yet.')),
    },
    showInArchicad: async () => "Projects can't be opened in Archicad from here yet.",
    ensureDocument: async (path) => ({
      ok: false,
      result: { status: 'failed', app: 'archicad', path, message: MESSAGE },
    }),
    cancelOpen: () => {},
    waitForRun: async () => true,
    withLock: (_port, task) => task(),
    request: refuse,
    readSurfaceSource: refuse,
    writeSurfaces: refuse,
    preparePlan: async (path) => ({ status: 'failed', app: 'archicad', path, message: MESSAGE }),
    cancelPlan: () => {},
    watch: async (path) => ({
      path,
      state: 'offline',
      message: MESSAGE,
      revision: null,
      agentBusy: false,
      port: null,
      document: 'closed',
      addon: null,
      addonProblem: null,
      tracking: false,
      savedAt: null,
      activeWindow: null,
    }),
    unwatch: () => {},
    readView: async () => REFUSED,
    call: async () => REFUSED,
    ui: async () => REFUSED,
    documents: async () => [],
    changes: async () => [],
    ops: async () => OFFLINE,
    undo: async () => OFFLINE,
    redo: async () => OFFLINE,
    undoState: async () => ({
      canUndo: false,
      canRedo: false,
      undoLabel: null,
      redoLabel: null,
      undoChanged: false,
      undoBlocked: false,
    }),
    save: async () => OFFLINE,
    project: async () => OFFLINE,
    start: async () => {},
    stop: async () => {},
  };
  return { ...archicad, handlers: archicadHandlers(archicad) };
}
