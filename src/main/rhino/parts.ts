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
import type { PrepareProgressListener } from '../cad/prepareRequest';
import type { RunProcess } from '../os/process';

/*
 * Types that connect the parts of the link to Rhino. A function in a file of its own creates each part from
 * these facts and the other parts it uses, and `rhino.ts` puts them together. Paths are those that pages
 * name, unless stated otherwise.
 */

export interface RhinoFacts {
  readonly platform: NodeJS.Platform;
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
  readonly runProcess: RunProcess;
  /** Knows in which documents the agent is working. */
  readonly agentWork: AgentWork;
  /** Ports to search for running Rhinos: `RHINO_PORTS`, except in tests. */
  readonly ports: readonly number[];
  /**
   * Folder with the Rhino plugin that came with the app, in a subfolder named after its version. It may be
   * missing.
   */
  readonly shippedPlugin: string;
  /** Called after every change, so that the document's index is updated. */
  readonly noteModelChanged: (path: string, source: ChangeSource) => void;
}

type Fields = Readonly<Record<string, unknown>>;

/** A document as listed by the Rhino that has it open. */
export interface RhinoDocument {
  readonly path: string;
  /** Identifies the document within its Rhino. */
  readonly serial: number | null;
  /** Differs each time the document is opened. */
  readonly session: string | null;
  readonly revision: string | null;
  /** Number of changes in this session. */
  readonly counter: number;
  readonly modified: boolean;
  readonly saves: number;
}

/** A running Rhino whose plugin responds. */
export interface RhinoInstance {
  readonly port: number;
  /** Version of the plugin. */
  readonly version: string | null;
  readonly documents: readonly RhinoDocument[];
  readonly command: RhinoCommandState | null;
  /** Whether the plugin uses another protocol. Then only the fields of this record are available. */
  readonly outdated: boolean;
}

/** A Rhino that has a certain document open. */
export type RhinoHolder = HolderOf<RhinoInstance>;

/** Finds running Rhinos and sends them changes. Callers that only read use `rhinoRequest`. */
export interface RhinoBridge {
  readonly documents: OpenDocuments<RhinoInstance>;
  /**
   * Sends a request with the bridge's token, which every change needs, and with the document's path. Throws
   * `BridgeError`.
   */
  rhinoWrite(
    port: number,
    route: string,
    document: string,
    body?: Fields,
    timeoutMs?: number,
  ): Promise<unknown>;
  /** Path of the file in which Rhino stores the token for `rhinoWrite`. */
  readonly rhinoTokenPath: string;
  /** Returns the running Rhinos, ordered by port. */
  listRhinoInstances(): Promise<readonly RhinoInstance[]>;
  /**
   * Runs a task on the Rhino that has a document open, as `OpenDocuments.whileOpen` does. Every read or
   * change of a document goes through it. A Rhino with an incompatible plugin counts as not having the
   * document.
   */
  inRhino: OpenDocuments<RhinoInstance>['whileOpen'];
  rhinoAgentBusy(path: string): Promise<boolean>;
}

export interface RhinoJournals {
  /** Resolves when the line has been written or couldn't be written. */
  appendRhinoJournal(path: string, fields: RhinoJournalFields): Promise<void>;
  /**
   * Returns the last lines of a document's journal, oldest first. `count` is 200 by default and at least 1.
   */
  readRhinoJournal(path: string, count?: number): Promise<readonly RhinoJournalLine[]>;
}

/** Fields of a journal line, written in this order. Undefined fields are left out. */
export type RhinoJournalFields = Omit<RhinoJournalLine, 't' | 'document_path'>;

/** Manages Dolva's plugin inside Rhino. */
export interface RhinoPlugin {
  status(enabled: boolean): Promise<RhinoPluginStatus>;
  /**
   * Installs the plugin. If it can't be installed on this computer, the reason is in `error` of the result;
   * other failures throw.
   */
  install(): Promise<RhinoPluginStatus>;
  remove(): Promise<RhinoPluginStatus>;
  upgrade(): Promise<void>;
  /** Returns the path of the installed Rhino 8, or null. */
  findRhino(): Promise<string | null>;
  isRhinoPluginInstalled(): Promise<boolean>;
}

export interface RhinoOpener {
  openInRhino(path: string, options: { readonly force: boolean }): Promise<RhinoOpenAnswer>;
  /** Brings Rhino to the front if the system lets a program do that. */
  bringRhinoToFront(): Promise<void>;
}

/** Reads documents, and later changes to them, from a running Rhino or from the saved file. */
export interface RhinoModels {
  prepareRhino3D(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
    force: boolean,
  ): Promise<PrepareResult>;
  readRhinoPackage(path: string): Promise<RhinoPackageAnswer>;
  /** Reads a document for a viewer, which then requests the 3D model. A file is read only once for both. */
  readRhinoPackageToView(path: string, progress: PrepareProgressListener): Promise<RhinoPackageAnswer>;
  /** Must be called when a page begins to watch the document, before it loads the 3D model. */
  noteRhino3DViewer(path: string, page: ShellPage): void;
  noteRhino3DChanges(path: string, changed: readonly string[], deleted: readonly string[]): void;
  /** Returns all changes since the page last received a patch or the model. */
  patchRhino3D(path: string, page: ShellPage): Promise<Rhino3DPatchResult>;
}

/** Follows documents in Rhino for the pages that watch them. */
export interface RhinoLive {
  watchRhinoDocument(file: string, page: ShellPage, path?: string): Promise<RhinoLiveState>;
  unwatchRhinoDocument(file: string, page: ShellPage, path?: string): Promise<void>;
  stopAllRhinoLiveLinks(): Promise<void>;
  /** Returns the revision that edits are based on, or null if no page watches the document. */
  rhinoEditExpectation(path: string): RhinoExpectation | null;
}

/** Requests of the viewer: reading documents, changing them, and showing something in Rhino. */
export interface RhinoEditorCalls {
  rhinoReadCall(path: string, route: string, body: Fields): Promise<RhinoOpsResult>;
  /** Changes what Rhino's own window shows, never the document. */
  rhinoUiCall(path: string, route: string, body: Fields): Promise<RhinoOpsResult>;
  rhinoEditCall(
    path: string,
    kind: RhinoEditKind,
    body: Fields & { readonly expected?: RhinoExpectation },
    label?: string,
  ): Promise<RhinoOpsResult>;
  rhinoOpsCall(path: string, batch: RhinoOpsBatch): Promise<RhinoOpsResult>;
}
