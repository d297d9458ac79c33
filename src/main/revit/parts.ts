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
import type { PrepareProgressListener } from '../models/prepareRequest';
import type { RunProcess } from '../os/process';

/*
 * How the parts of the link see each other. Each is made by a function of its own file, from these facts and
 * the parts that it uses; `revit.ts` puts them together. The bridge and the opener take expanded paths, all others
 * paths as pages name them. Element ids are Revit's own numbers.
 */

export interface RevitFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** It hands out the extension for Revit. */
  readonly backend: Pick<Backend, 'askBackend'>;
  /** In which documents a run of the agent works. */
  readonly agentWork: AgentWork;
  /** Where Revits are looked for: `REVIT_PORTS`, but in tests. */
  readonly ports: readonly number[];
  /** The user's switch for the extension inside Revit. */
  readonly isPluginEnabled: () => boolean;
  /** A document's index hears of every change. */
  readonly noteModelChanged: (path: string, source: ChangeSource) => void;
}

type Fields = Readonly<Record<string, unknown>>;

/** One running Revit whose bridge answers. */
export interface RevitInstance {
  readonly port: number;
  /** All that it says of itself. */
  readonly status: Fields;
  readonly documents: readonly RevitDocument[];
  readonly session: string | null;
  readonly pid: number | null;
  readonly busy: boolean;
  /** For the user, without a full stop. */
  readonly busyReason: string | null;
}

/** The Revit that has a document open. */
export type RevitHolder = HolderOf<RevitInstance>;

/** Finds the running Revits, and writes to them; whoever only reads calls `revitRequest`. */
export interface RevitBridge {
  readonly documents: OpenDocuments<RevitInstance>;
  /** All that reads or changes a document goes through it, as `OpenDocuments.whileOpen`. */
  inRevit: OpenDocuments<RevitInstance>['whileOpen'];
  /** Says who asks, as every change needs. Throws `BridgeError`. */
  revitPost(port: number, route: string, body?: Fields, timeoutMs?: number): Promise<Fields>;
  /** Where Revit leaves the word that `revitPost` shows. */
  readonly revitTokenPath: string;
  /** In the order of their ports. */
  listRevitInstances(): Promise<readonly RevitInstance[]>;
  revitAgentBusy(path: string): Promise<boolean>;
  /** Whether Dolva may start a Revit and find its extension there. */
  revitPluginOn(): boolean;
}

export interface RevitJournals {
  /** Settles when the line is written, or can't be. */
  appendRevitJournal(path: string, fields: RevitJournalFields): Promise<void>;
  /** The document's last lines, oldest first: 200 unless told otherwise, and at least one. */
  readRevitJournal(path: string, limit?: number): Promise<readonly RevitJournalLine[]>;
}

/** Written in this order; what is undefined is left out. */
export type RevitJournalFields = Omit<RevitJournalLine, 't' | 'document_path'>;

export type RevitOpenResult =
  (RevitHolder & { readonly ok: true }) | { readonly ok: false; readonly result: PrepareResult };

/** Gets a document open in a running Revit, with every wait told. */
export interface RevitOpener {
  openRevitDocument(
    path: string,
    progress: PrepareProgressListener,
    signal?: AbortSignal,
  ): Promise<RevitOpenResult>;
  cancelRevitOpen(path: string): void;
  /** The Revit for the file's year, with the file unless told otherwise. Null, or why it could not. */
  startRevit(path: string, withFile?: boolean): Promise<string | null>;
  isRevitRunning(): Promise<boolean>;
}

/** Dolva's extension inside Revit. What fails here throws. */
export interface RevitPlugin {
  status(userData: string, enabled: boolean): Promise<RevitPluginStatus>;
  enable(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  disable(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  upgrade(options: { readonly userData: string }): Promise<void>;
  /** Whether Revit no longer loads the extension from where earlier versions kept it. */
  retirable(): boolean;
}

export interface RevitPlanPatch extends Pick<RevitPatch, 'elements' | 'removed' | 'revision' | 'stories'> {
  readonly deleted: readonly string[];
  /** False when the disk is full, or refuses the plan in another way. */
  readonly isKept: boolean;
  /** Levels that have become stories and whose elements are still to be read. */
  readonly addedLevels?: readonly number[];
}

/** Reads plans out of Revit and keeps them on disk. */
export interface RevitPlans {
  prepareRevitPlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions & { readonly sender: ShellPage; readonly sentPath?: string },
  ): Promise<PrepareResult>;
  cancelRevitPrepare(path: string): void;
  /** What the Revit that has the document open says now. */
  currentRevitRevision(path: string): Promise<string | null>;
  /** Null before the first plan was written. */
  patchRevitPlan(
    path: string,
    changed: readonly number[],
    deleted: readonly number[],
    reach: PatchReach,
  ): Promise<RevitPlanPatch | null>;
  syncRevitLevels(path: string): Promise<RevitLevelSync | null>;
  /** In the background; the pages that watch the document are told of each level. */
  readAddedRevitLevels(path: string, levels: readonly number[]): void;
  prepareRevitViewPlan(path: string, request: RevitViewPlanRequest, force: boolean): Promise<RevitViewPlan>;
  patchRevitViewPlans(
    path: string,
    changed: readonly number[],
    deleted: readonly number[],
    reach: PatchReach,
  ): Promise<readonly RevitViewPatch[]>;
}

/** Exports 3D models out of Revit, and what has changed since. */
export interface RevitModels {
  prepareRevit3D(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
    force: boolean,
    ofAgent?: boolean,
  ): Promise<PrepareResult>;
  /** Call it when a page begins to watch the document, before it gets the model. */
  noteRevit3DViewer(path: string, page: ShellPage): void;
  noteRevit3DChanges(path: string, changed: readonly number[], deleted: readonly number[]): void;
  /** All that the page has not got yet, whoever had the changes exported. */
  patchRevit3D(path: string, page: ShellPage): Promise<Revit3DPatchResult>;
}

/** Follows documents in their Revits, for the pages that watch them. */
export interface RevitLive {
  watchRevitDocument(file: string, page: ShellPage, path?: string): Promise<RevitLiveState>;
  unwatchRevitDocument(file: string, page: ShellPage, path?: string): Promise<void>;
  stopAllRevitLiveLinks(): Promise<void>;
  /** Null for a document that nobody watches. */
  revitLiveState(path: string): Pick<RevitLiveState, 'port' | 'revision'> | null;

  /** Call it before an edit is sent; the answer is called when the edit has ended, with what it created. */
  markRevitEditorOp(path: string, ids: readonly number[]): (created: readonly number[]) => void;
  markRevitSave(path: string): () => void;
  notePendingRevitUndo(path: string, route: 'undo' | 'redo'): void;
  adoptRevitRevision(path: string, revision: string | null): void;
  noteRevitCreatedIds(path: string, ids: readonly number[]): void;
}

export type RevitEditKind = 'ops' | 'undo' | 'redo' | 'save';

/** What the editor reads from documents and does to them. */
export interface RevitEditorCalls {
  revitReadCall(request: RevitCallRequest): Promise<RevitCallAnswer>;
  revitUiCall(path: string, request: RevitUiRequest): Promise<RevitCallAnswer>;
  /** `operation` names it in the journal. */
  revitEditCall(
    path: string,
    kind: RevitEditKind,
    body: Fields,
    ids: readonly number[],
    operation: string,
  ): Promise<RevitOpsResult>;
  /** The elements that a batch names. */
  revitOpIds(operations: readonly Fields[]): readonly number[];
}
