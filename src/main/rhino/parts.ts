import type { ChangeSource } from '../../shared/cad/live';
import type { RhinoPackageAnswer } from '../../shared/cad/rhino/document';
import type {
  Rhino3DPatchResult,
  RhinoCommandState,
  RhinoEditKind,
  RhinoJournalLine,
  RhinoLiveState,
  RhinoOpenAnswer,
} from '../../shared/cad/rhino/link';
import type { RhinoExpectation, RhinoOpsBatch, RhinoOpsResult } from '../../shared/cad/rhino/operations';
import type { RhinoPluginStatus } from '../../shared/records/cad';
import type { PrepareResult } from '../../shared/records/models';
import type { ShellPage } from '../../shell/shell';
import type { AgentWork } from '../cad/AgentWork';
import type { HolderOf, OpenDocuments } from '../cad/OpenDocuments';
import type { PrepareProgressListener } from '../models/prepareRequest';
import type { RunProcess } from '../os/process';

/*
 * How the parts of the link see each other. Each is made by a function of its own file, from these facts and
 * the parts that it uses; `rhino.ts` puts them together. Paths are those that pages named, unless told
 * otherwise.
 */

export interface RhinoFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** In which documents a run of the agent works. */
  readonly agentWork: AgentWork;
  /** Where Rhinos are looked for: `RHINO_PORTS`, but in tests. */
  readonly ports: readonly number[];
  /** Where the plug-in for Rhino lies that came with the app, a folder a version; it may be missing. */
  readonly shippedPlugin: string;
  /** A document's index hears of every change. */
  readonly noteModelChanged: (path: string, source: ChangeSource) => void;
}

type Fields = Readonly<Record<string, unknown>>;

/** A document as the Rhino that has it open lists it. */
export interface RhinoDocument {
  readonly path: string;
  /** Names it within its Rhino. */
  readonly serial: number | null;
  /** New at each opening. */
  readonly session: string | null;
  readonly revision: string | null;
  /** Of the changes in this session. */
  readonly counter: number;
  readonly modified: boolean;
  readonly saves: number;
}

/** One running Rhino whose plug-in answers. */
export interface RhinoInstance {
  readonly port: number;
  /** Of the plug-in. */
  readonly version: string | null;
  readonly documents: readonly RhinoDocument[];
  readonly command: RhinoCommandState | null;
  /** Its plug-in speaks another protocol: nothing but what stands here can be had from it. */
  readonly outdated: boolean;
}

/** The Rhino that has a document open. */
export type RhinoHolder = HolderOf<RhinoInstance>;

/** Finds the running Rhinos, and writes to them; whoever only reads calls `rhinoRequest`. */
export interface RhinoBridge {
  readonly documents: OpenDocuments<RhinoInstance>;
  /** Says who asks, as every change needs, and names the document by its path. Throws `BridgeError`. */
  rhinoWrite(
    port: number,
    route: string,
    document: string,
    body?: Fields,
    timeoutMs?: number,
  ): Promise<unknown>;
  /** Where Rhino leaves the word that `rhinoWrite` shows. */
  readonly rhinoTokenPath: string;
  /** In the order of their ports. */
  listRhinoInstances(): Promise<readonly RhinoInstance[]>;
  /**
   * All that reads or changes a document goes through it, as `OpenDocuments.whileOpen`. A Rhino whose plug-in can't
   * be talked to counts as one that doesn't have the document.
   */
  inRhino: OpenDocuments<RhinoInstance>['whileOpen'];
  rhinoAgentBusy(path: string): Promise<boolean>;
}

export interface RhinoJournals {
  /** Settles when the line is written, or can't be. */
  appendRhinoJournal(path: string, fields: RhinoJournalFields): Promise<void>;
  /** The document's last lines, oldest first: 200 unless told otherwise, and at least one. */
  readRhinoJournal(path: string, count?: number): Promise<readonly RhinoJournalLine[]>;
}

/** Written in this order; what is undefined is left out. */
export type RhinoJournalFields = Omit<RhinoJournalLine, 't' | 'document_path'>;

/** Dolva's plug-in inside Rhino. */
export interface RhinoPlugin {
  status(enabled: boolean): Promise<RhinoPluginStatus>;
  /** A Rhino that can't take the plug-in is told in the answer's `error`; other failures throw. */
  install(): Promise<RhinoPluginStatus>;
  remove(): Promise<RhinoPluginStatus>;
  upgrade(): Promise<void>;
  /** Returns the path of the installed Rhino 8, or null. */
  findRhino(): Promise<string | null>;
  isRhinoPluginInstalled(): Promise<boolean>;
}

export interface RhinoOpener {
  openInRhino(path: string, options: { readonly force: boolean }): Promise<RhinoOpenAnswer>;
  /** Where the system lets a program do that. */
  bringRhinoToFront(): Promise<void>;
}

/** Reads documents, from a running Rhino or from the saved file, and what has changed since. */
export interface RhinoModels {
  prepareRhino3D(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
    force: boolean,
  ): Promise<PrepareResult>;
  readRhinoPackage(path: string): Promise<RhinoPackageAnswer>;
  /** The same for a viewer, which asks for the 3D model next: a file is read once for both. */
  readRhinoPackageToView(path: string, progress: PrepareProgressListener): Promise<RhinoPackageAnswer>;
  /** The page begins to watch, and gets its 3D model after this. */
  noteRhino3DViewer(path: string, page: ShellPage): void;
  noteRhino3DChanges(path: string, changed: readonly string[], deleted: readonly string[]): void;
  /** All that has changed since the page last got something of the model. */
  patchRhino3D(path: string, page: ShellPage): Promise<Rhino3DPatchResult>;
}

/** Follows documents in their Rhinos, for the pages that watch them. */
export interface RhinoLive {
  watchRhinoDocument(file: string, page: ShellPage, path?: string): Promise<RhinoLiveState>;
  unwatchRhinoDocument(file: string, page: ShellPage, path?: string): Promise<void>;
  stopAllRhinoLiveLinks(): Promise<void>;
  /** The state that edits are made against; null for a document that nobody watches. */
  rhinoEditExpectation(path: string): RhinoExpectation | null;
}

/** What the viewer reads from documents and does to them. */
export interface RhinoEditorCalls {
  rhinoReadCall(path: string, route: string, body: Fields): Promise<RhinoOpsResult>;
  /** Changes what Rhino's own window shows, never the document. */
  rhinoUiCall(path: string, route: string, body: Fields): Promise<RhinoOpsResult>;
  rhinoEditCall(path: string, kind: RhinoEditKind, body: Fields, label?: string): Promise<RhinoOpsResult>;
  rhinoOpsCall(path: string, batch: RhinoOpsBatch): Promise<RhinoOpsResult>;
}
