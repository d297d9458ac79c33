import type { ChangeSource } from '../../../shared/cad/live';
import { textsOf } from '../../../shared/read';
import type {
  ModelIndexEntryStatus,
  ModelIndexStatus,
  ProjectIndexOffer,
} from '../../../shared/records/models';
import { textOf } from '../../handlers/arguments';
import type { HandlersOf } from '../../handlers/handler';
import type { IndexMeta, IndexQueryResult } from './store/calls';
import type { IndexQuery } from './store/IndexStore';

export interface IndexedModel {
  readonly projectId: string;
  readonly path: string;
  /** The index itself: what `query` asks. */
  readonly file: string;
  readonly status: ModelIndexEntryStatus;
}

/** How far an index can be trusted. */
export interface ModelFreshness {
  readonly model: string;
  readonly revision: string | null;
  /** It shows the model as it is now. */
  readonly fresh: boolean;
  /** The model is read out of its running program. */
  readonly live: boolean;
  readonly pending: readonly string[];
}

/** The searchable index of a project's models. */
export interface ModelIndex {
  readonly handlers: HandlersOf<'modelIndex'>;
  status(projectId: string): Promise<ModelIndexStatus>;
  offer(projectId: string, roots: readonly string[]): Promise<ProjectIndexOffer>;
  decline(projectId: string): Promise<void>;
  index(projectId: string, roots: readonly string[]): Promise<ModelIndexStatus>;
  skip(projectId: string, path: string): Promise<ModelIndexStatus>;
  retry(projectId: string, path: string): Promise<ModelIndexStatus>;
  rebuild(projectId: string, path: string): Promise<ModelIndexStatus>;
  /** Looks for new models in the folders of a project, unless its user declined the index. */
  addProjectModels(projectId: string): Promise<ModelIndexStatus>;
  /** None before the project's index was opened; `addProjectModels` opens it. */
  indexedModels(projectId: string): readonly IndexedModel[];
  /** Returns the model files in the folders of a project, whether they are indexed or not. */
  findModels(projectId: string): Promise<readonly string[]>;
  /** The project has no index, or its user declined it. */
  projectIndexingOff(projectId: string): Promise<boolean>;
  /** Brings a model's index up to date if that can be done in time: 30 s unless told otherwise. */
  ensureFresh(projectId: string, path: string, timeoutMs?: number): Promise<ModelFreshness>;
  /** Reads an index by one statement. One that would write is refused. */
  query(file: string, query: IndexQuery): Promise<IndexQueryResult>;
  /** What an index says of itself: `INDEX_META_KEYS`. */
  meta(file: string): Promise<IndexMeta>;
  /** Goes on with the models that waited for a plug-in which is now set up. */
  releasePluginHolds(): Promise<void>;
  /** A document changed in its program. Never fails. */
  noteModelChanged(path: string, source: ChangeSource): void;
  /**
   * For a quit: has the programs close what they opened only for an index, which takes a few seconds at most. Null
   * when there is nothing to close.
   */
  letGo(): Promise<void> | null;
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
