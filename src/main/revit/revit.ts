import { randomUUID } from 'node:crypto';
import type { RevitOpsResult } from '../../shared/cad/revit/operations';
import { isRecord } from '../../shared/isRecord';
import { createDocumentPages } from '../cad/live/DocumentPages';
import { documentPaths, limitOf, textOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { IndexAdapter } from '../modelIndex/session';
import { createRevitBridge, type RevitBridge } from './bridge';
import { createRevitCalls, type RevitCalls } from './calls';
import { revitOpIds } from './edits/batches';
import { createRevitEditing, type RevitEditing } from './edits/edits';
import type { RevitFacts } from './facts';
import { createRevitIndexAdapter } from './indexing/indexAdapter';
import { createRevitJournals, type RevitJournals } from './journal';
import { createRevitLive, type RevitLive } from './live/live';
import { createRevitModels, type RevitModels } from './models/models';
import { createRevitOpener } from './opening/opener';
import { createRevitPlans, type RevitPlans } from './plan/plans';
import { createRevitPlugin, type RevitPlugin } from './plugin/plugin';

/** Connects the app to running Revits and the extension inside them. */
export interface Revit
  extends Pick<RevitPlans, 'prepareRevitPlan' | 'cancelRevitPrepare'>,
    Pick<RevitModels, 'prepareRevit3D'> {
  readonly handlers: HandlersOf<'revit'>;
  readonly plugin: RevitPlugin;
  readonly indexAdapter: IndexAdapter;
  /** Stops following all documents. */
  stop(): Promise<void>;
}

/** Creates the parts of the link. All of them take absolute paths: the handlers resolve those of pages. */
export function createRevit(facts: RevitFacts): Revit {
  const bridge = createRevitBridge(facts);
  const journals = createRevitJournals(facts);
  const plugin = createRevitPlugin(facts, bridge);
  const opener = createRevitOpener(facts, bridge);
  const pages = createDocumentPages();
  const plans = createRevitPlans(facts, { bridge, opener, pages });
  const models = createRevitModels(facts, { bridge, opener, plans });
  const live = createRevitLive(facts, { bridge, journals, pages, plans, models });
  const calls = createRevitCalls(facts, bridge);
  const editing = createRevitEditing({ bridge, journals, live });
  return {
    plugin,
    indexAdapter: createRevitIndexAdapter({ bridge, opener }),
    prepareRevitPlan: plans.prepareRevitPlan,
    cancelRevitPrepare(path) {
      plans.cancelRevitPrepare(path);
      opener.cancelRevitOpen(path);
    },
    prepareRevit3D: models.prepareRevit3D,
    stop: live.stopAllRevitLiveLinks,
    handlers: revitHandlers(
      { ...bridge, ...journals, ...plans, ...models, ...live, ...calls, ...editing },
      facts,
    ),
  };
}

type ServingParts = Pick<RevitBridge, 'listRevitInstances'> &
  Pick<RevitJournals, 'readRevitJournal'> &
  Pick<RevitPlans, 'syncRevitLevels' | 'prepareRevitViewPlan'> &
  Pick<RevitModels, 'patchRevit3D'> &
  Pick<RevitLive, 'watchRevitDocument' | 'unwatchRevitDocument' | 'revitLiveState'> &
  RevitCalls &
  RevitEditing;

const BAD_BATCH: RevitOpsResult = {
  status: 'failed',
  code: 'bad_request',
  httpStatus: 400,
  message: 'path and an operations list are required',
};

export function revitHandlers(
  parts: ServingParts,
  facts: Pick<RevitFacts, 'home' | 'env'>,
): HandlersOf<'revit'> {
  const fileOf = documentPaths(facts);
  /**
   * Returns the expected revision: Revit refuses an edit that was based on an older state of the document.
   */
  const expected = (path: string) => ({ revision: parts.revitLiveState(path)?.revision ?? null });

  const stepHistory = (kind: 'undo' | 'redo', path: string, steps: unknown) => {
    const body = {
      key: randomUUID(),
      steps: typeof steps === 'number' ? steps : 1,
      expected: expected(path),
      options: { activate: true },
    };
    return parts.revitEditCall(path, kind, body, [], `revit.${kind}`);
  };

  return {
    MODELS_REVIT_WATCH: ({ page }, path) => parts.watchRevitDocument(fileOf(path), page, path),
    MODELS_REVIT_UNWATCH: ({ page }, path) => parts.unwatchRevitDocument(fileOf(path), page),
    MODELS_REVIT_PATCH_3D: ({ page }, path) => parts.patchRevit3D(fileOf(path), page),
    MODELS_REVIT_VIEW_PLAN: (_caller, path, request, force) =>
      parts.prepareRevitViewPlan(fileOf(path), request, force === true),
    MODELS_REVIT_SYNC_LEVELS: (_caller, path) => parts.syncRevitLevels(fileOf(path)),

    REVIT_CALL: (_caller, request) => parts.revitReadCall({ ...request, path: fileOf(request?.path) }),
    REVIT_OPS: (_caller, path, batch) => {
      if (typeof path !== 'string' || !isRecord(batch) || !Array.isArray(batch.operations)) return BAD_BATCH;
      const operations = batch.operations.filter(isRecord);
      const names = operations.map(({ op }) => textOf(op)).join(', ');
      return parts.revitEditCall(fileOf(path), 'ops', batch, revitOpIds(operations), names);
    },
    REVIT_UNDO: (_caller, path, steps) => stepHistory('undo', fileOf(path), steps),
    REVIT_REDO: (_caller, path, steps) => stepHistory('redo', fileOf(path), steps),
    REVIT_SAVE: (_caller, path, options) => {
      const file = fileOf(path);
      const comment = options?.comment;
      const body = {
        key: randomUUID(),
        sync: options?.sync === true,
        ...(typeof comment === 'string' && { comment }),
        expected: expected(file),
      };
      return parts.revitEditCall(file, 'save', body, [], 'revit.save');
    },
    REVIT_UI: (_caller, path, request) => parts.revitUiCall(fileOf(path), request),
    REVIT_CHANGES: (_caller, path, limit) => parts.readRevitJournal(fileOf(path), limitOf(limit)),
    REVIT_DOCUMENTS: async () => {
      const instances = await parts.listRevitInstances();
      return instances.flatMap(({ port, documents }) => documents.map((document) => ({ ...document, port })));
    },
  };
}
