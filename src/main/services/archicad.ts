import type {
  ArchicadAddonStatus,
  ArchicadCallAnswer,
  ArchicadProjectRequest,
  CadAnswer,
  CadRequest,
  JournalLine,
  OpsBatch,
} from '../../shared/records/cad';
import type { PrepareOptions, PrepareResult } from '../../shared/records/models';
import type { ShellPage } from '../../shell/shell';
import type { PrepareProgressListener } from './modelPreparation';

/** The link to the running Archicads and the add-on inside them. */
export interface ArchicadServices {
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
  /** Answers why the project could not be opened, or nothing. */
  showInArchicad(path: string): Promise<string | undefined>;
  prepareArchicadPlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions,
  ): Promise<PrepareResult>;
  cancelArchicadPlan(path: string): void;
  watchArchicadProject(path: string, page: ShellPage): Promise<CadAnswer>;
  unwatchArchicadProject(path: string, page: ShellPage): void;
  readArchicadViewDatabase(path: string, view: string, force: boolean, fresh: boolean): Promise<CadAnswer>;
  archicadReadCall(request: CadRequest): Promise<ArchicadCallAnswer>;
  archicadUiCall(path: string, request: CadRequest): Promise<CadAnswer>;
  archicadDocuments(): Promise<readonly CadRequest[]>;
  readJournalTail(path: string, limit: number): Promise<readonly JournalLine[]>;
  runArchicadOps(path: string, request: OpsBatch): Promise<CadAnswer>;
  undoArchicadStep(path: string, options: { readonly force?: boolean }): Promise<CadAnswer>;
  redoArchicadStep(path: string): Promise<CadAnswer>;
  archicadUndoStateOf(path: string): Promise<CadAnswer>;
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
    prepareArchicadPlan: async (path) => ({ status: 'failed', app: 'archicad', path, message: MESSAGE }),
    cancelArchicadPlan: () => {},
    watchArchicadProject: async (path) => ({ ...OFFLINE, path, state: 'offline' }),
    unwatchArchicadProject: () => {},
    readArchicadViewDatabase: async () => OFFLINE,
    archicadReadCall: async () => ({ ok: false, code: 'offline', message: MESSAGE }),
    archicadUiCall: async () => ({ ...OFFLINE, ok: false, code: 'offline' }),
    archicadDocuments: async () => [],
    readJournalTail: async () => [],
    runArchicadOps: async () => OFFLINE,
    undoArchicadStep: async () => OFFLINE,
    redoArchicadStep: async () => OFFLINE,
    archicadUndoStateOf: async () => ({
      ...OFFLINE,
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
