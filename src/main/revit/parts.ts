import type { ChangeSource } from '../../shared/cad/live';
import type { PatchReach } from '../../shared/cad/revision';
import type {
  Revit3DPatchResult,
  RevitCallAnswer,
  RevitCallRequest,
  RevitDocument,
  RevitJournalLine,
  RevitLevelSync,
  RevitLiveState,
  RevitPatch,
  RevitUiRequest,
  RevitViewPatch,
  RevitViewPlan,
  RevitViewPlanRequest,
} from '../../shared/cad/revit/link';
import type { RevitOpsResult } from '../../shared/cad/revit/operations';
import type { RevitPluginStatus } from '../../shared/records/cad';
import type { PrepareOptions, PrepareResult } from '../../shared/records/models';
import type { ShellPage } from '../../shell/shell';
import type { Backend } from '../backend';
import type { AgentWork } from '../cad/AgentWork';
import type { HolderOf, OpenDocuments } from '../cad/OpenDocuments';
import type { PrepareProgressListener } from '../cad/prepareRequest';
import type { RunProcess } from '../os/process';

/*
 * Types that connect the parts of the link to Revit. A function in a file of its own creates each part from
 * these facts and the other parts it uses, and `revit.ts` puts them together. The bridge and the opener take
 * expanded paths, all others take paths as pages name them. Element ids are Revit's own numbers.
 */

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

type Fields = Readonly<Record<string, unknown>>;

/** A running Revit whose bridge responds. */
export interface RevitInstance {
  readonly port: number;
  /** Complete response to the status request. */
  readonly status: Fields;
  readonly documents: readonly RevitDocument[];
  readonly session: string | null;
  readonly pid: number | null;
  readonly busy: boolean;
  /** Message for the user, without a full stop. */
  readonly busyReason: string | null;
}

/** A Revit that has a certain document open. */
export type RevitHolder = HolderOf<RevitInstance>;

/** Finds running Revits and sends them changes. Callers that only read use `revitRequest`. */
export interface RevitBridge {
  readonly documents: OpenDocuments<RevitInstance>;
  /**
   * Runs a task on the Revit that has a document open, as `OpenDocuments.whileOpen` does. Every read or
   * change of a document goes through it.
   */
  inRevit: OpenDocuments<RevitInstance>['whileOpen'];
  /** Sends a request with the bridge's token, which every change needs. Throws `BridgeError`. */
  revitPost(port: number, route: string, body?: Fields, timeoutMs?: number): Promise<Fields>;
  /** Path of the file in which Revit stores the token for `revitPost`. */
  readonly revitTokenPath: string;
  /** Returns the running Revits, ordered by port. */
  listRevitInstances(): Promise<readonly RevitInstance[]>;
  revitAgentBusy(path: string): Promise<boolean>;
  /** Whether Dolva may start Revit and can expect its extension there. */
  revitPluginOn(): boolean;
}

export interface RevitJournals {
  /** Resolves when the line has been written or couldn't be written. */
  appendRevitJournal(path: string, fields: RevitJournalFields): Promise<void>;
  /**
   * Returns the last lines of a document's journal, oldest first. `limit` is 200 by default and at least 1.
   */
  readRevitJournal(path: string, limit?: number): Promise<readonly RevitJournalLine[]>;
}

/** Fields of a journal line, written in this order. Undefined fields are left out. */
export type RevitJournalFields = Omit<RevitJournalLine, 't' | 'document_path'>;

export type RevitOpenResult =
  (RevitHolder & { readonly ok: true }) | { readonly ok: false; readonly result: PrepareResult };

/** Opens documents in a running Revit, and reports progress while it waits. */
export interface RevitOpener {
  openRevitDocument(
    path: string,
    progress: PrepareProgressListener,
    signal?: AbortSignal,
  ): Promise<RevitOpenResult>;
  cancelRevitOpen(path: string): void;
  /**
   * Starts the Revit that matches the file, by default with the file. Returns null, or the reason why that
   * failed.
   */
  startRevit(path: string, withFile?: boolean): Promise<string | null>;
  isRevitRunning(): Promise<boolean>;
}

/** Manages Dolva's extension inside Revit. All methods throw on failure. */
export interface RevitPlugin {
  status(userData: string, enabled: boolean): Promise<RevitPluginStatus>;
  enable(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  disable(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  upgrade(options: { readonly userData: string }): Promise<void>;
  /** Whether Revit no longer loads the extension from the folder that earlier versions used. */
  retirable(): boolean;
}

export interface RevitPlanPatch extends Pick<RevitPatch, 'elements' | 'removed' | 'revision' | 'stories'> {
  readonly deleted: readonly string[];
  /** Whether the plan was saved. False if the disk is full or refuses it for another reason. */
  readonly isKept: boolean;
  /** Levels whose elements must still be read: new ones, and those whose view has changed. */
  readonly unreadLevels: readonly number[];
}

/** Reads plans from Revit and caches them on disk. */
export interface RevitPlans {
  prepareRevitPlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions & { readonly sender: ShellPage; readonly sentPath?: string },
  ): Promise<PrepareResult>;
  cancelRevitPrepare(path: string): void;
  /** Returns the revision reported by the Revit that has the document open, or null. */
  currentRevitRevision(path: string): Promise<string | null>;
  /** Updates the cached plan. Returns null if there is none yet. */
  patchRevitPlan(
    path: string,
    changed: readonly number[],
    deleted: readonly number[],
    reach: PatchReach,
  ): Promise<RevitPlanPatch | null>;
  syncRevitLevels(path: string): Promise<RevitLevelSync | null>;
  /** Reads levels in the background. Pages that watch the document are informed after each level. */
  readRevitLevels(path: string, levels: readonly number[]): void;
  prepareRevitViewPlan(path: string, request: RevitViewPlanRequest, force: boolean): Promise<RevitViewPlan>;
  patchRevitViewPlans(
    path: string,
    changed: readonly number[],
    deleted: readonly number[],
    reach: PatchReach,
  ): Promise<readonly RevitViewPatch[]>;
}

/** Exports 3D models from Revit, and patches with later changes. */
export interface RevitModels {
  prepareRevit3D(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
    force: boolean,
    ofAgent?: boolean,
  ): Promise<PrepareResult>;
  /** Must be called when a page begins to watch the document, before it loads the model. */
  noteRevit3DViewer(path: string, page: ShellPage): void;
  noteRevit3DChanges(path: string, changed: readonly number[], deleted: readonly number[]): void;
  /** Returns all changes that the page hasn't received yet, even if another page had them exported. */
  patchRevit3D(path: string, page: ShellPage): Promise<Revit3DPatchResult>;
}

/** Follows documents in Revit for the pages that watch them. */
export interface RevitLive {
  watchRevitDocument(file: string, page: ShellPage, path?: string): Promise<RevitLiveState>;
  unwatchRevitDocument(file: string, page: ShellPage, path?: string): Promise<void>;
  stopAllRevitLiveLinks(): Promise<void>;
  /** Returns null if no page watches the document. */
  revitLiveState(path: string): Pick<RevitLiveState, 'port' | 'revision'> | null;

  /**
   * Must be called before an edit is sent. Returns a function to call when the edit has ended, with the ids
   * of the created elements.
   */
  markRevitEditorOp(path: string, ids: readonly number[]): (created: readonly number[]) => void;
  markRevitSave(path: string): () => void;
  notePendingRevitUndo(path: string, route: 'undo' | 'redo'): void;
  adoptRevitRevision(path: string, revision: string | null): void;
  noteRevitCreatedIds(path: string, ids: readonly number[]): void;
}

export type RevitEditKind = 'ops' | 'undo' | 'redo' | 'save';

/** Requests of the editor: reading documents, changing them, and showing something in Revit. */
export interface RevitEditorCalls {
  revitReadCall(request: RevitCallRequest): Promise<RevitCallAnswer>;
  revitUiCall(path: string, request: RevitUiRequest): Promise<RevitCallAnswer>;
  /** Sends an edit. `operation` is its name in the journal. */
  revitEditCall(
    path: string,
    kind: RevitEditKind,
    body: Fields,
    ids: readonly number[],
    operation: string,
  ): Promise<RevitOpsResult>;
  /** Returns the ids of the elements that a batch names. */
  revitOpIds(operations: readonly Fields[]): readonly number[];
}
