import type { ChangeSource } from '../../shared/cad/live';
import { textsOf } from '../../shared/read';
import type { ModelIndexEntryStatus, ModelIndexStatus, ProjectIndexOffer } from '../../shared/records/models';
import { textOf } from '../handlers/arguments';
import type { HandlersOf } from '../handlers/handler';
import type { IndexMeta, IndexQuery, IndexQueryResult } from './store/calls';

export interface IndexedModel {
  readonly projectId: string;
  readonly path: string;
  /** Path of the index file, for `query`. */
  readonly file: string;
  readonly status: ModelIndexEntryStatus;
}

/** Describes how current an index is. */
export interface ModelFreshness {
  readonly model: string;
  readonly revision: string | null;
  /** Whether the index has the model's current state. */
  readonly fresh: boolean;
  /** Whether the model is being read from its running program. */
  readonly live: boolean;
  readonly pending: readonly string[];
  /** Whether the file no longer exists in the project's folder, for example because it was renamed. */
  readonly isGone?: boolean;
  /** Warning for the agent that the index lacks a part of the model, so that counts are too low. */
  readonly incomplete?: string;
}

/** Manages the searchable indexes of a project's models. */
export interface ModelIndex {
  readonly handlers: HandlersOf<'modelIndex'>;
  status(projectId: string): Promise<ModelIndexStatus>;
  offer(projectId: string, roots: readonly string[]): Promise<ProjectIndexOffer>;
  decline(projectId: string): Promise<void>;
  index(projectId: string, roots: readonly string[]): Promise<ModelIndexStatus>;
  skip(projectId: string, path: string): Promise<ModelIndexStatus>;
  retry(projectId: string, path: string): Promise<ModelIndexStatus>;
  rebuild(projectId: string, path: string): Promise<ModelIndexStatus>;
  /** Looks for new models in a project's folders, unless the user declined the index. */
  addProjectModels(projectId: string): Promise<ModelIndexStatus>;
  /** Returns an empty list until the project's index has been opened, which `addProjectModels` does. */
  indexedModels(projectId: string): readonly IndexedModel[];
  /** Returns the model files in the folders of a project, whether they are indexed or not. */
  findModels(projectId: string): Promise<readonly string[]>;
  /** Whether the project has no index or the user declined it. */
  projectIndexingOff(projectId: string): Promise<boolean>;
  /** Updates a model's index if that is possible within `timeoutMs`, which is 30 s by default. */
  ensureFresh(projectId: string, path: string, timeoutMs?: number): Promise<ModelFreshness>;
  /** Runs a single SQL statement on an index. Throws if the statement would write. */
  query(file: string, query: IndexQuery): Promise<IndexQueryResult>;
  /** Returns the metadata of an index. Its keys are in `INDEX_META_KEYS`. */
  meta(file: string): Promise<IndexMeta>;
  /** Continues with models that were waiting for a plugin that is now installed. */
  releasePluginHolds(): Promise<void>;
  /** Called when a document changes in its program. Never throws. */
  noteModelChanged(path: string, source: ChangeSource): void;
  /**
   * Called before the app quits. Makes programs close models that they opened only for an index, which takes
   * a few seconds at most. Returns null if there is nothing to close.
   */
  letGo(): Promise<void> | null;
  /** Closes the indexes, and then ends the process that stores them. */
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
