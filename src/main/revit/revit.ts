import { randomUUID } from 'node:crypto';
import { isRecord } from '../../shared/isRecord';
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
import { expandUserPath } from '../agent/paths/expandUserPath';
import { limitOf, textOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { PrepareProgressListener } from '../models/prepareRequest';

/** One running Revit with Dolva's bridge in it. */
export interface RevitInstance {
  readonly port: number;
  readonly documents: readonly CadRequest[];
}

export type RevitEditKind = 'ops' | 'undo' | 'redo' | 'save';

/** Dolva's extension inside Revit. What fails here throws. */
export interface RevitPlugin {
  status(userData: string, enabled: boolean): Promise<RevitPluginStatus>;
  enable(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  disable(options: { readonly userData: string }): Promise<RevitPluginStatus>;
  upgrade(options: { readonly userData: string }): Promise<void>;
  /** Whether Revit no longer loads the extension from where earlier versions kept it. */
  retirable(): boolean;
}

/** The link to the running Revits and the extension inside them. */
export interface Revit {
  readonly handlers: HandlersOf<'revit'>;
  readonly plugin: RevitPlugin;
  preparePlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions & { readonly sender: ShellPage },
  ): Promise<PrepareResult>;
  prepare3D(
    path: string,
    progress: PrepareProgressListener,
    signal: AbortSignal,
    force: boolean,
  ): Promise<PrepareResult>;
  cancelPrepare(path: string): void;
  watch(path: string, page: ShellPage): Promise<LiveState>;
  unwatch(path: string, page: ShellPage): Promise<void>;
  patch3D(path: string): Promise<CadAnswer>;
  readViewPlan(path: string, request: CadRequest, force: boolean): Promise<CadAnswer>;
  instances(): Promise<readonly RevitInstance[]>;
  /** The running Revit that has the document open. */
  findHolder(path: string): Promise<{ readonly port: number } | null>;
  syncLevels(
    path: string,
    port: number,
    onPatch: (patch: Omit<LiveNotice, 'path'>) => void,
  ): Promise<unknown>;
  call(request: CadRequest): Promise<RevitCallAnswer>;
  edit(
    path: string,
    route: RevitEditKind,
    body: CadRequest,
    kind: RevitEditKind,
    elementIds: readonly number[],
    label: string,
  ): Promise<CadAnswer>;
  ui(path: string, request: CadRequest): Promise<RevitCallAnswer>;
  /** The element ids that a batch touches. */
  idsOf(operations: readonly CadRequest[]): readonly number[];
  /** Null for a document that nobody watches. */
  liveState(path: string): { readonly port: number | null; readonly revision: string | null } | null;
  changes(path: string, limit?: number): Promise<readonly JournalLine[]>;
  /** Ends all watches. */
  stop(): Promise<void>;
}

const BAD_BATCH: CadAnswer = {
  status: 'failed',
  code: 'bad_request',
  httpStatus: 400,
  message: 'path and an operations list are required',
};

export interface RevitFacts {
  readonly home: string;
  readonly env?: NodeJS.ProcessEnv;
}

export function revitHandlers(
  revit: Omit<Revit, 'handlers'>,
  { home, env = process.env }: RevitFacts,
): HandlersOf<'revit'> {
  /** Revit refuses an edit that was made against an older state of the document. */
  const expected = (path: string) => ({ revision: revit.liveState(path)?.revision ?? null });

  const stepHistory = (kind: 'undo' | 'redo', path: string, steps: unknown) => {
    const body = {
      key: randomUUID(),
      steps: typeof steps === 'number' ? steps : 1,
      expected: expected(path),
      options: { activate: true },
    };
    return revit.edit(path, kind, body, kind, [], `revit.${kind}`);
  };

  return {
    MODELS_REVIT_WATCH: ({ page }, path) => revit.watch(path, page),
    MODELS_REVIT_UNWATCH: ({ page }, path) => revit.unwatch(path, page),
    MODELS_REVIT_PATCH_3D: (_caller, path) => revit.patch3D(path),
    MODELS_REVIT_VIEW_PLAN: (_caller, path, request, force) =>
      revit.readViewPlan(path, request, force === true),
    MODELS_REVIT_SYNC_LEVELS: async ({ page }, path) => {
      const holder = await revit.findHolder(expandUserPath(textOf(path), home, env));
      if (!holder) return null;
      return revit.syncLevels(path, holder.port, (patch) =>
        page.push('MODELS_REVIT_PATCH', { path, ...patch }),
      );
    },

    REVIT_CALL: (_caller, request) => revit.call(request),
    REVIT_OPS: (_caller, path, batch) => {
      if (typeof path !== 'string' || !isRecord(batch) || !Array.isArray(batch.operations)) return BAD_BATCH;
      const operations = batch.operations.filter(isRecord);
      const label = operations.map((operation) => textOf(operation.op)).join(', ');
      const ids = revit.idsOf(operations);
      return revit.edit(path, 'ops', batch, 'ops', ids, label);
    },
    REVIT_UNDO: (_caller, path, steps) => stepHistory('undo', path, steps),
    REVIT_REDO: (_caller, path, steps) => stepHistory('redo', path, steps),
    REVIT_SAVE: (_caller, path, options) => {
      const comment = options?.comment;
      const body = {
        key: randomUUID(),
        sync: options?.sync === true,
        ...(typeof comment === 'string' ? { comment } : {}),
        expected: expected(path),
      };
      return revit.edit(path, 'save', body, 'save', [], 'revit.save');
    },
    REVIT_UI: (_caller, path, request) => revit.ui(path, request),
    REVIT_CHANGES: (_caller, path, limit) => revit.changes(path, limitOf(limit)),
    REVIT_DOCUMENTS: async () => {
      const instances = await revit.instances();
      return instances.flatMap(({ port, documents }) => documents.map((document) => ({ ...document, port })));
    },
  };
}
