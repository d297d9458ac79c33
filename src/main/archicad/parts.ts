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
  ArchicadStepOptions,
  ArchicadUndoState,
} from '../../shared/cad/archicad/operations';
import type { ChangeSource } from '../../shared/cad/live';
import type { PlanAttributes, PlanDocument, PlanStory } from '../../shared/cad/plan';
import type { PatchReach } from '../../shared/cad/revision';
import type { Stop } from '../../shared/lifecycle';
import type { PrepareOptions, PrepareResult } from '../../shared/records/models';
import type { ShellPage, ShellWindow } from '../../shell/shell';
import type { AgentWork } from '../cad/AgentWork';
import type { DocumentHolders } from '../cad/DocumentHolders';
import type { RunProcess } from '../os/process';
import type { ArchicadWait } from './bridge';

/*
 * The interfaces between the parts of the link to Archicad. Each part is created by a function in a file of
 * its own, from these facts and the parts that it uses, and `archicad.ts` connects them. All paths are
 * absolute: the handlers resolve the paths of pages.
 */

export interface ArchicadFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** Opens a file in its default program. Returns an empty text, or an error message. */
  readonly openWithSystem: (path: string) => Promise<string>;
  /** Finds the projects that the agent is working in. */
  readonly agentWork: AgentWork;
  /** Called after each change of a project, so that its index can be updated. */
  readonly noteModelChanged: (path: string, source: ChangeSource) => void;
}

export type Progress = (message: string, hint?: string) => void;

/** A running instance of Archicad. */
export interface ArchicadInstance {
  readonly port: number;
  /** Major version of Archicad, or null if unknown. */
  readonly archicad: number | null;
  /** Whether the add-on responds, or would respond if Archicad were not busy. */
  readonly tapir: boolean;
  readonly busy: boolean;
  readonly wait: ArchicadWait | null;
  /** While Archicad is busy: the project that it had open when it last responded. */
  readonly lastProject: { readonly path: string | null; readonly name: string | null } | null;
  /** Whether Archicad is running without a project. */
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
  /** The reason why no installed Archicad can open the file, as a message for the user. */
  readonly problem: string | null;
  readonly several: boolean;
}

export interface LoadedAddon {
  readonly archicad: number | null;
  readonly port: number;
  readonly version: string;
  readonly ok: boolean;
}

/** Finds running and installed instances of Archicad. */
export interface ArchicadInstances {
  archicadInstances(): Promise<readonly ArchicadInstance[]>;
  /** Finds the Archicad that has a project open. To read or change the project, call `whileOpen` on it. */
  readonly projects: DocumentHolders<ArchicadHolder>;
  /** Returns the major version of the Archicad that has the project open. */
  archicadVersionWith(path: string): Promise<number | null>;
  archicadDocuments(): Promise<readonly ArchicadDocument[]>;
  archicadAddonOf(port: number, timeoutMs?: number): Promise<ArchicadPlugin | null>;
  forgetAddon(port: number): void;
  /** Returns the add-ons that respond, for the settings. */
  archicadAddonsLoaded(): Promise<readonly LoadedAddon[]>;
  archicadVersionCheck(path: string, fileVersion: number | null): Promise<ArchicadVersionCheck>;
  /**
   * Opens the project in Archicad and brings it to the front. Returns null, or an error message for the user.
   */
  showInArchicad(path: string): Promise<string | null>;
}

export type ArchicadOpened =
  | {
      readonly ok: true;
      readonly instance: ArchicadInstance;
      readonly opened: 'held' | 'launched' | 'emptyInstance';
    }
  | { readonly ok: false; readonly result: PrepareResult };

/** Opens projects in Archicad, and reports the progress while it waits. */
export interface ArchicadOpener {
  ensureArchicadDocument(path: string, progress: Progress, signal?: AbortSignal): Promise<ArchicadOpened>;
  cancelArchicadOpen(path: string): void;
  /** Closes a project that was only opened temporarily, unless someone has worked in it since. */
  releaseOpenedArchicad(
    port: number,
    path: string,
    opened: 'held' | 'launched' | 'emptyInstance',
  ): Promise<void>;
  /**
   * Waits until the agent has finished its work in the project, or until `hasResult` returns true, because the
   * agent has read meanwhile what the caller needs. Returns false if the wait took too long or was cancelled.
   */
  waitForArchicadRun(
    path: string,
    progress: Progress,
    signal?: AbortSignal,
    hasResult?: () => Promise<boolean>,
  ): Promise<boolean>;
}

/** One entry in the history of a project's changes. */
export interface ChangeSet {
  readonly source: 'editor' | 'agent' | 'archicad';
  readonly added: readonly string[];
  readonly modified: readonly string[];
  readonly deleted: readonly string[];
  readonly replaced?: readonly (readonly [old: string, now: string])[];
  readonly op: string | null;
  readonly label: string | null;
  /**
   * Whether the changes were found by comparing the project with an earlier state. Otherwise, Archicad has
   * reported them.
   */
  readonly checkpoint: boolean;
  /** Set for the first change of a new session. All earlier data about the project is then out of date. */
  readonly reopened?: boolean;
  readonly counter: number;
  readonly revision: string;
  readonly at: string;
}

export interface JournalRevision {
  /** Has the format "session.counter.digest". Without a session, it begins with "offline". */
  readonly revision: string;
  readonly counter: number | null;
  readonly session: string | null;
  readonly serial: string | null;
}

export interface JournalStatus {
  readonly state: 'offline' | 'live';
  /** Part of the status, so that listeners are notified of a new session even if nothing else has changed. */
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

/** An edit to which the journal attributes the changes of its elements. */
export interface EditNote {
  /** Call this for elements that Archicad has refused to change. Others may have changed them meanwhile. */
  omit(refused: readonly string[]): void;
  /** Call this if the edit has changed nothing. */
  drop(): void;
  /** Call this when the edit has ended, with the ids of the elements that it has created. */
  end(created?: readonly string[]): void;
}

/** Follows one project in Archicad and numbers its changes. */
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
  /** Records a change that affects no elements, but that Archicad would ask the user to save. */
  assumeModified(): void;
  /** Begins a new revision after a change that Archicad doesn't report for each element. */
  noteChangeOfAll(): void;
  reconnect(): Promise<void>;
  check(reason: CheckReason): Promise<ChangeSet | null>;
  /** Whether a check that began after the given time was successful. */
  hasCheckedSince(time: number): boolean;
  changesSince(
    counter: number,
    session: string | null,
  ): JournalRevision & {
    /** Whether all changes are known. If not, anything may have changed. */
    readonly complete: boolean;
    readonly sets: readonly ChangeSet[];
  };
  freshen(isNow?: boolean): Promise<void>;
  /**
   * Records the changes that Archicad has reported so far, instead of waiting for more. Returns the elements
   * reported since the last check, which the next check finds again.
   */
  recordReported(): readonly string[];
  /** Call this before an edit is sent. */
  noteEditorOp(ids: readonly string[], op?: string | null, label?: string | null): EditNote;
  onSet(listener: (set: ChangeSet) => void): Stop;
  onProject(listener: (event: ProjectEvent) => void): Stop;
  onSelection(listener: (selection: Omit<ArchicadSelection, 'path'>) => void): Stop;
  onStatus(listener: (status: JournalStatus) => void): Stop;
}

export type JournalOwner = 'viewer' | 'index';

/** Keeps one journal for each project, which all parts that follow the project share. */
export interface ArchicadJournals {
  acquireJournal(path: string, owner: JournalOwner): Promise<ArchicadJournal>;
  /** Like `acquireJournal`, but counts the same owner only once. */
  journalFor(path: string, owner: JournalOwner): Promise<ArchicadJournal>;
  releaseJournal(path: string, owner: JournalOwner): void;
  /** Returns the journal of a project, or null if none is running. */
  runningJournal(path: string): ArchicadJournal | null;
  /**
   * Returns the journal of a project, or null if there is none. Waits for a journal that is being started.
   */
  startedJournal(path: string): Promise<ArchicadJournal | null>;
  appendJournalLine(path: string, fields: Readonly<Record<string, unknown>>): Promise<void>;
  /** Returns the last lines of a project's journal, oldest first. The default limit is 200 lines. */
  readJournalTail(path: string, limit?: number): Promise<readonly ArchicadJournalLine[]>;
  stopAllJournals(): Promise<void>;
}

export interface PlanPatch extends Pick<ArchicadPlanPatch, 'elements' | 'removed'> {
  /** Elements whose outline Archicad only provides while the floor plan is the active window. */
  readonly pendingPolygons: readonly string[];
  /** New elements that are not on the floor plan. */
  readonly elsewhere: readonly string[];
  readonly undecided: readonly string[];
  /** Whether the patch was saved. This is false if the disk is full. */
  readonly isKept: boolean;
  /**
   * Whether the stored plan already had later changes than the pages, because it has been read again. The patch
   * then lacks what was beside the elements in the pages' plan, such as a wall that was joined to a moved one.
   */
  readonly isFromNewerPlan: boolean;
}

/** Reads plans from Archicad and stores them on disk. */
export interface ArchicadPlans {
  prepareArchicadPlan(path: string, progress: Progress, options: PrepareOptions): Promise<PrepareResult>;
  cancelArchicadPlan(path: string): void;
  readCachedPlan(path: string): Promise<PlanDocument | null>;
  /** Reads elements again and updates the stored plan. Returns null if there is no readable plan. */
  readPlanPatch(
    path: string,
    changed: readonly string[],
    deleted: readonly string[],
    reach: PatchReach,
  ): Promise<PlanPatch | null>;
  /**
   * Returns null if elements have moved with their stories since `before`, so that the plan must be read again.
   */
  refreshPlanStories(path: string, before: readonly PlanStory[]): Promise<readonly PlanStory[] | null>;
  /** `shown` has the lists that all pages have received. */
  refreshPlanAttributes(
    path: string,
    shown: Partial<PlanAttributes>,
  ): Promise<{
    /** Only the lists that have changed and that Archicad can return. */
    readonly attributes: Partial<PlanAttributes>;
    /** Zones whose category has changed. Their drawing contains its colour, so they must be read again. */
    readonly zones: readonly string[];
  }>;
  /** Records that elements created by the editor are on the floor plan, whatever window is active. */
  noteCreatedElements(path: string, guids: readonly string[]): void;
  floorPlanInFront(port: number): Promise<boolean>;
  readArchicadViewDatabase(
    path: string,
    databaseId: string,
    rebuild: boolean,
    force: boolean,
  ): Promise<ArchicadViewAnswer>;
}

/** Manages the pages that watch projects. */
export interface ArchicadWatches {
  /**
   * Follows a project for a page. Rejects if that isn't possible at all. A project that isn't open yet is
   * followed as soon as it is. `path` is the path that the page uses for it. A page that already watches the
   * project calls this when the user returns to it.
   */
  watchArchicadProject(file: string, page: ShellPage, path?: string): Promise<ArchicadLiveState>;
  unwatchArchicadProject(path: string, page: ShellPage): void;
  /** Also ends all journals. */
  stopAllArchicadWatches(): Promise<void>;
  /**
   * Reads the stories of a project right after the editor has changed them, because Archicad reports the
   * change too late.
   */
  noteArchicadStoriesEdited(path: string): void;
  /** Reads the pens, fills, layers and other attributes again after the editor has changed some. */
  noteArchicadAttributesEdited(path: string): void;
  /** Returns the revision that a 3D model has to cover, or null if no page watches the project. */
  revisionToModel(path: string): string | null;
  archicadViewerWatching(path: string): boolean;
  /**
   * Calls the listener when a watched project begins to be followed in Archicad, and when its last page has
   * left.
   */
  onArchicadWatched(listener: (path: string, isWatched: boolean) => void): Stop;
}

/** Runs the editor's changes of projects, and undoes them. */
export interface ArchicadEditing {
  runArchicadOps(path: string, request: ArchicadOpsRequest): Promise<ArchicadOpsOutcome>;
  undoArchicadStep(path: string, options?: ArchicadStepOptions): Promise<ArchicadOpsOutcome>;
  redoArchicadStep(path: string, options?: ArchicadStepOptions): Promise<ArchicadOpsOutcome>;
  archicadUndoStateOf(path: string): ArchicadUndoState;
  saveArchicadProject(path: string): Promise<ArchicadSaveAnswer>;
  /** Asks the user for a file first if the action needs one. The dialog belongs to the given window. */
  archicadProjectFileAction(
    window: ShellWindow | null,
    path: string,
    request: ArchicadProjectRequest,
  ): Promise<ArchicadProjectAnswer>;
}
