import { randomUUID } from 'node:crypto';
import { isRecord } from '../../shared/isRecord';
import type { CadAnswer } from '../../shared/records/cad';
import { expandUserPath } from '../agent/paths/expandUserPath';
import type { Core } from '../core';
import { limitOf, textOf } from './arguments';
import type { HandlerGroup } from './handler';

const BAD_BATCH: CadAnswer = {
  status: 'failed',
  code: 'bad_request',
  httpStatus: 400,
  message: 'path and an operations list are required',
};

export function revitHandlers(core: Core) {
  /** Revit refuses an edit that was made against an older state of the document. */
  const expected = (path: string) => ({ revision: core.services.revitLiveState(path)?.revision ?? null });

  const stepHistory = (kind: 'undo' | 'redo', path: string, steps: unknown) => {
    const body = {
      key: randomUUID(),
      steps: typeof steps === 'number' ? steps : 1,
      expected: expected(path),
      options: { activate: true },
    };
    return core.services.revitEditCall(path, kind, body, kind, [], `revit.${kind}`);
  };

  return {
    MODELS_REVIT_WATCH: ({ page }, path) => core.services.watchRevitDocument(path, page),
    MODELS_REVIT_UNWATCH: ({ page }, path) => core.services.unwatchRevitDocument(path, page),
    MODELS_REVIT_PATCH_3D: (_caller, path) => core.services.patchRevit3D(path),
    MODELS_REVIT_VIEW_PLAN: (_caller, path, request, force) =>
      core.services.prepareRevitViewPlan(path, request, force === true),
    MODELS_REVIT_SYNC_LEVELS: async ({ page }, path) => {
      const holder = await core.services.findRevitHolder(
        expandUserPath(textOf(path), core.home, process.env),
      );
      if (!holder) return null;
      return core.services.syncRevitLevels(path, holder.port, (patch) =>
        page.push('MODELS_REVIT_PATCH', { path, ...patch }),
      );
    },

    REVIT_CALL: (_caller, request) => core.services.revitReadCall(request),
    REVIT_OPS: (_caller, path, batch) => {
      if (typeof path !== 'string' || !isRecord(batch) || !Array.isArray(batch.operations)) return BAD_BATCH;
      const operations = batch.operations.filter(isRecord);
      const label = operations.map((operation) => textOf(operation.op)).join(', ');
      const ids = core.services.revitOpIds(operations);
      return core.services.revitEditCall(path, 'ops', batch, 'ops', ids, label);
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
      return core.services.revitEditCall(path, 'save', body, 'save', [], 'revit.save');
    },
    REVIT_UI: (_caller, path, request) => core.services.revitUiCall(path, request),
    REVIT_CHANGES: (_caller, path, limit) => core.services.readRevitJournal(path, limitOf(limit)),
    REVIT_DOCUMENTS: async () => {
      const instances = await core.services.listRevitInstances();
      return instances.flatMap(({ port, documents }) => documents.map((document) => ({ ...document, port })));
    },
  } satisfies HandlerGroup;
}
