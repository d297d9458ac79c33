import type {
  ArchicadDocument,
  ArchicadJournalLine,
  ArchicadLiveState,
  ArchicadPlanPatch,
  ArchicadPlugin,
  ArchicadProjectAnswer,
  ArchicadProjectRequest,
  ArchicadSaveAnswer,
  ArchicadSelection,
  ArchicadViewAnswer,
} from '../../shared/cad/archicad/link';
import type {
  ArchicadOpsOutcome,
  ArchicadOpsRequest,
  ArchicadUndoState,
} from '../../shared/cad/archicad/operations';
import type { ChangeSource } from '../../shared/cad/live';
import type { PlanDocument, PlanStory } from '../../shared/cad/plan';
import type { PatchReach } from '../../shared/cad/revision';
import type { Stop } from '../../shared/lifecycle';
import type { PrepareOptions, PrepareResult } from '../../shared/records/models';
import type { ShellPage, ShellWindow } from '../../shell/shell';
import type { AgentWork } from '../cad/AgentWork';
import type { DocumentHolders } from '../cad/DocumentHolders';
import type { RunProcess } from '../os/process';
import type { ArchicadWait } from './bridge';

/*
 * How the parts of the link see each other. Paths are whole ones: handlers read those of pages. Each is made by a function of its own file, from these facts and
 * the parts that it uses; `archicad.ts` puts them together.
 */

export interface ArchicadFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** Opens a file in the program that the system has for it; the empty text, or why it could not. */
  readonly openWithSystem: (path: string) => Promise<string>;
  /** In which projects a run of the agent works. */
  readonly agentWork: AgentWork;
  /** A project's index hears of every change. */
  readonly noteModelChanged: (path: string, source: ChangeSource) => void;
}

export type Progress = (message: string, hint?: string) => void;

/** One running Archicad. */
export interface ArchicadInstance {
  readonly port: number;
  /** Its major version. */
  readonly archicad: number | null;
  /** The add-on answers, or would if Archicad were not busy. */
  readonly tapir: boolean;
  readonly busy: boolean;
  readonly wait: ArchicadWait | null;
  /** Of a busy one: what it had open when it last answered. */
  readonly lastProject: { readonly path: string | null; readonly name: string | null } | null;
  /** It runs without a project. */
  readonly empty: boolean;
  readonly addon: ArchicadPlugin | null;
  readonly projectPath: string | null;
  readonly projectName: string | null;
}

/** The Archicad that has a project open. */
export interface ArchicadHolder {
  readonly port: number;
  readonly addon: ArchicadPlugin | null;
}

export interface ArchicadInstall {
  readonly version: number;
  readonly program: string;
}

export interface ArchicadVersionCheck {
  /** The installed Archicad that would open the file. */
  readonly archicad: ArchicadInstall | null;
  readonly fileVersion: number | null;
  /** Why none can, for the user. */
  readonly problem: string | null;
  readonly several: boolean;
}

export interface LoadedAddon {
  readonly archicad: number | null;
  readonly port: number;
  readonly version: string;
  readonly ok: boolean;
}

/** Finds the Archicads that run or are installed. */
export interface ArchicadInstances {
  archicadInstances(): Promise<readonly ArchicadInstance[]>;
  /** Which of them has a project open. Whoever reads or changes one calls its `whileOpen`. */
  readonly projects: DocumentHolders<ArchicadHolder>;
  /** The major version of the one that has the project open. */
  archicadVersionWith(path: string): Promise<number | null>;
  archicadDocuments(): Promise<readonly ArchicadDocument[]>;
  archicadAddonOf(port: number, timeoutMs?: number): Promise<ArchicadPlugin | null>;
  forgetAddon(port: number): void;
  /** The add-ons that answer, for the settings. */
  archicadAddonsLoaded(): Promise<readonly LoadedAddon[]>;
  archicadVersionCheck(path: string, fileVersion: number | null): Promise<ArchicadVersionCheck>;
  /** Null, or a message for the user. */
  showInArchicad(path: string): Promise<string | null>;
}

export type ArchicadOpened =
  | {
      readonly ok: true;
      readonly instance: ArchicadInstance;
      readonly opened: 'held' | 'launched' | 'emptyInstance';
    }
  | { readonly ok: false; readonly result: PrepareResult };

/** Gets a project open in a running Archicad, with every wait told. */
export interface ArchicadOpener {
  ensureArchicadDocument(path: string, progress: Progress, signal?: AbortSignal): Promise<ArchicadOpened>;
  cancelArchicadOpen(path: string): void;
  /** Takes back an opening that nobody needs any more, unless somebody worked there since. */
  releaseOpenedArchicad(
    port: number,
    path: string,
    opened: 'held' | 'launched' | 'emptyInstance',
  ): Promise<void>;
  /** False when it gave up or was cancelled. */
  waitForArchicadRun(path: string, progress: Progress, signal?: AbortSignal): Promise<boolean>;
}

/** One change of a project. */
export interface ChangeSet {
  readonly source: 'editor' | 'agent' | 'archicad';
  readonly added: readonly string[];
  readonly modified: readonly string[];
  readonly deleted: readonly string[];
  readonly replaced?: readonly (readonly [old: string, now: string])[];
  readonly op: string | null;
  readonly label: string | null;
  /** Found by comparing with an earlier state, not reported by Archicad. */
  readonly checkpoint: boolean;
  /** Opens a new session; nothing before it counts. */
  readonly reopened?: boolean;
  readonly counter: number;
  readonly revision: string;
  readonly at: string;
}

export interface JournalRevision {
  /** "session.counter.digest"; begins with "offline" without a session. */
  readonly revision: string;
  readonly counter: number | null;
  readonly session: string | null;
  readonly serial: string | null;
}

export interface JournalStatus {
  readonly state: 'offline' | 'live';
  /** Whoever follows the project has to hear of a new session, even if nothing else has changed. */
  readonly session: string | null;
  readonly message: string;
  readonly port: number | null;
  readonly addon: ArchicadPlugin | null;
  readonly tracking: boolean;
  readonly agentBusy: boolean;
  readonly savedAt: string | null;
  readonly activeWindow: string | null;
}

export type CheckReason = 'write' | 'agent' | 'read' | 'event' | 'idle' | 'save' | 'reconnect';

export interface ProjectEvent {
  readonly event: string;
  readonly cause: string | null;
  readonly sequence: number | null;
}

/** Follows one project in its Archicad, and numbers what happens to it. */
export interface ArchicadJournal {
  readonly file: string;
  status(): JournalStatus;
  revision(): JournalRevision;
  version(): Promise<{
    readonly guid: string | null;
    readonly saves: number;
    readonly modified: boolean | null;
  }>;
  assumeClean(): void;
  /** For changes that are of no element, which Archicad would also ask to save. */
  assumeModified(): void;
  reconnect(): Promise<void>;
  check(reason: CheckReason): Promise<ChangeSet | null>;
  /** Whether a check that began after the time has found out what there was to find. */
  hasCheckedSince(time: number): boolean;
  changesSince(
    counter: number,
    session: string | null,
  ): JournalRevision & {
    /** False when nobody can say what changed, so that everything may have. */
    readonly complete: boolean;
    readonly sets: readonly ChangeSet[];
  };
  freshen(isNow?: boolean): Promise<void>;
  /** Call it before an edit is sent; the answer is called when the edit has ended, with what it created. */
  noteEditorOp(
    ids: readonly string[],
    op?: string | null,
    label?: string | null,
  ): (created?: readonly string[]) => void;
  onSet(listener: (set: ChangeSet) => void): Stop;
  onProject(listener: (event: ProjectEvent) => void): Stop;
  onSelection(listener: (selection: Omit<ArchicadSelection, 'path'>) => void): Stop;
  onStatus(listener: (status: JournalStatus) => void): Stop;
}

export type JournalOwner = 'viewer' | 'index';

/** One journal a project, shared by all who follow it. */
export interface ArchicadJournals {
  acquireJournal(path: string, owner: JournalOwner): Promise<ArchicadJournal>;
  /** Counts the owner only once. */
  journalFor(path: string, owner: JournalOwner): Promise<ArchicadJournal>;
  releaseJournal(path: string, owner: JournalOwner): void;
  /** Never starts one. */
  runningJournal(path: string): ArchicadJournal | null;
  /** The same, after waiting for a journal that is being started. */
  startedJournal(path: string): Promise<ArchicadJournal | null>;
  appendJournalLine(path: string, fields: Readonly<Record<string, unknown>>): Promise<void>;
  /** The project's last lines, oldest first: 200 unless told otherwise. */
  readJournalTail(path: string, limit?: number): Promise<readonly ArchicadJournalLine[]>;
  stopAllJournals(): Promise<void>;
}

export interface PlanPatch extends Pick<ArchicadPlanPatch, 'elements' | 'removed'> {
  /** Elements whose outline Archicad gives only with the floor plan in front. */
  readonly pendingPolygons: readonly string[];
  /** New elements that are not on the floor plan. */
  readonly elsewhere: readonly string[];
  readonly undecided: readonly string[];
  /** False when there is no room for it on the disk. */
  readonly isKept: boolean;
}

/** Reads plans out of Archicad and keeps them on disk. */
export interface ArchicadPlans {
  prepareArchicadPlan(path: string, progress: Progress, options: PrepareOptions): Promise<PrepareResult>;
  cancelArchicadPlan(path: string): void;
  readCachedPlan(path: string): Promise<PlanDocument | null>;
  /** Reads elements again, and puts them into the plan on the disk. Returns null if there is none that can be read. */
  readPlanPatch(
    path: string,
    changed: readonly string[],
    deleted: readonly string[],
    reach: PatchReach,
  ): Promise<PlanPatch | null>;
  refreshPlanStories(path: string): Promise<readonly PlanStory[]>;
  /** What the editor made is on the plan, whatever window is in front. */
  noteCreatedElements(path: string, guids: readonly string[]): void;
  floorPlanInFront(port: number): Promise<boolean>;
  readArchicadViewDatabase(
    path: string,
    databaseId: string,
    rebuild: boolean,
    force: boolean,
  ): Promise<ArchicadViewAnswer>;
}

/** The pages that watch projects. */
export interface ArchicadWatches {
  /**
   * Throws when the project can't be followed at all; one that is not open is followed once it is. `path` is the page's
   * own for it.
   */
  watchArchicadProject(file: string, page: ShellPage, path?: string): Promise<ArchicadLiveState>;
  unwatchArchicadProject(path: string, page: ShellPage): void;
  /** Ends all journals, too. */
  stopAllArchicadWatches(): Promise<void>;
  /** Archicad's own patch of a project's stories would come late: read them now. */
  noteArchicadStoriesEdited(path: string): void;
  /** The revision that a 3D model has to cover; null for a project that no page watches. */
  revisionToModel(path: string): string | null;
  archicadViewerWatching(path: string): boolean;
  /** Tells when a watched project begins to be followed in Archicad, and when its last page has gone. */
  onArchicadWatched(listener: (path: string, isWatched: boolean) => void): Stop;
}

/** What the editor does to projects, and how it is taken back. */
export interface ArchicadEditing {
  runArchicadOps(path: string, request: ArchicadOpsRequest): Promise<ArchicadOpsOutcome>;
  undoArchicadStep(path: string, options?: { readonly force?: boolean }): Promise<ArchicadOpsOutcome>;
  redoArchicadStep(path: string): Promise<ArchicadOpsOutcome>;
  archicadUndoStateOf(path: string): ArchicadUndoState;
  saveArchicadProject(path: string): Promise<ArchicadSaveAnswer>;
  /** Asks for a file first where the action needs one; the dialog hangs on the window. */
  archicadProjectFileAction(
    window: ShellWindow | null,
    path: string,
    request: ArchicadProjectRequest,
  ): Promise<ArchicadProjectAnswer>;
}
