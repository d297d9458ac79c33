import type { Core } from '../core';
import type { PrepareProgressListener } from '../services/modelPreparation';
import { textOf, textsOf } from './arguments';
import type { Caller, HandlerGroup } from './handler';

function progressTo({ page }: Caller, path: string): PrepareProgressListener {
  return (message, hint) =>
    page.push('MODELS_PREPARE_PROGRESS', { path, message, ...(hint ? { hint } : {}) });
}

export function modelHandlers(core: Core) {
  return {
    MODELS_PREPARE: (caller, path, options) =>
      core.services.prepareModelForViewer(path, progressTo(caller, path), options ?? {}),

    MODELS_PREPARE_PLAN: (caller, path, options) => {
      const progress = progressTo(caller, path);
      const name = textOf(path).trim().toLowerCase();
      if (name.endsWith('.rvt')) {
        return core.services.prepareRevitPlan(path, progress, { ...options, sender: caller.page });
      }
      if (name.endsWith('.3dm')) {
        return { status: 'unsupported', app: 'rhino', message: 'Rhino models have no plan package.', path };
      }
      return core.services.prepareArchicadPlan(path, progress, options ?? {});
    },

    MODELS_CANCEL_PREPARE: (_caller, path) => {
      core.services.cancelModelPrepare(path);
      core.services.cancelArchicadPlan(path);
      core.services.cancelRevitPrepare(path);
    },

    MODELS_SAVE_CAPTURE: (_caller, capture) => core.services.saveModelCapture(capture),
    MODELS_SAVE_RENDER: (_caller, render) => core.services.saveModelRender(render),

    MODELS_INDEX_GET: (_caller, projectId) => core.services.projectIndexStatus(projectId),
    MODELS_INDEX_OFFER: (_caller, projectId, roots) =>
      core.services.projectIndexOffer(textOf(projectId), textsOf(roots)),
    MODELS_INDEX_DECLINE: (_caller, projectId) => core.services.declineProjectIndex(textOf(projectId)),
    MODELS_INDEX_START: (_caller, projectId, roots) =>
      typeof projectId === 'string' && projectId !== '' && Array.isArray(roots)
        ? core.services.indexProjectModels(projectId, textsOf(roots))
        : core.services.projectIndexStatus(textOf(projectId)),
    MODELS_INDEX_SKIP: (_caller, projectId, path) => core.services.skipModelIndex(projectId, path),
    MODELS_INDEX_RETRY: (_caller, projectId, path) => core.services.retryModelIndex(projectId, path),
    MODELS_INDEX_REBUILD: (_caller, projectId, path) => core.services.rebuildModelIndex(projectId, path),
  } satisfies HandlerGroup;
}
