import type { ChangeSource } from '../../../shared/cad/live';
import type { ModelIndexOffer, ModelIndexStatus } from '../../../shared/records/models';
import { textOf, textsOf } from '../../handlers/arguments';
import type { HandlersOf } from '../../handlers/handler';

/** The searchable index of a project's models. */
export interface ModelIndex {
  readonly handlers: HandlersOf<'modelIndex'>;
  status(projectId: string): Promise<ModelIndexStatus>;
  offer(projectId: string, roots: readonly string[]): Promise<ModelIndexOffer>;
  decline(projectId: string): Promise<void>;
  index(projectId: string, roots: readonly string[]): Promise<ModelIndexStatus>;
  skip(projectId: string, path: string): Promise<ModelIndexStatus>;
  retry(projectId: string, path: string): Promise<ModelIndexStatus>;
  rebuild(projectId: string, path: string): Promise<ModelIndexStatus>;
  /** Goes on with the models that waited for a plug-in which is now set up. */
  releasePluginHolds(): Promise<void>;
  /** A document changed in its program. Never fails. */
  noteModelChanged(path: string, source: ChangeSource): void;
  /** Closes the indexes, then the process that keeps them. */
  stop(): Promise<void>;
}

export function modelIndexHandlers(models: Omit<ModelIndex, 'handlers'>): HandlersOf<'modelIndex'> {
  return {
    MODELS_INDEX_GET: (_caller, projectId) => models.status(projectId),
    MODELS_INDEX_OFFER: (_caller, projectId, roots) => models.offer(textOf(projectId), textsOf(roots)),
    MODELS_INDEX_DECLINE: (_caller, projectId) => models.decline(textOf(projectId)),
    MODELS_INDEX_START: (_caller, projectId, roots) =>
      typeof projectId === 'string' && projectId !== '' && Array.isArray(roots)
        ? models.index(projectId, textsOf(roots))
        : models.status(textOf(projectId)),
    MODELS_INDEX_SKIP: (_caller, projectId, path) => models.skip(projectId, path),
    MODELS_INDEX_RETRY: (_caller, projectId, path) => models.retry(projectId, path),
    MODELS_INDEX_REBUILD: (_caller, projectId, path) => models.rebuild(projectId, path),
  };
}
