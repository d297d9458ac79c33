import { join } from 'node:path';
import type { ModelIndexOffer, ModelIndexStatus } from '../../shared/records/models';

/** The searchable index of a project's models. */
export interface ModelIndexServices {
  projectIndexStatus(projectId: string): Promise<ModelIndexStatus>;
  projectIndexOffer(projectId: string, roots: readonly string[]): Promise<ModelIndexOffer>;
  declineProjectIndex(projectId: string): Promise<void>;
  indexProjectModels(projectId: string, roots: readonly string[]): Promise<ModelIndexStatus>;
  skipModelIndex(projectId: string, path: string): Promise<ModelIndexStatus>;
  retryModelIndex(projectId: string, path: string): Promise<ModelIndexStatus>;
  rebuildModelIndex(projectId: string, path: string): Promise<ModelIndexStatus>;
  /** Goes on with the models that waited for a plug-in which is now set up. */
  releasePluginHolds(): Promise<void>;
}

export function standInModelIndex(home: string): ModelIndexServices {
  const nothingIndexed = async (projectId: string): Promise<ModelIndexStatus> => ({
    projectId,
    folder: join(home, 'Dolva', 'projects', String(projectId).replace(/[^A-Za-z0-9_-]/g, '_')),
    models: [],
    blocking: false,
    plugins: [],
  });
  return {
    projectIndexStatus: nothingIndexed,
    projectIndexOffer: async () => ({ indexing: false, declined: false, models: 0 }),
    declineProjectIndex: async () => {},
    indexProjectModels: nothingIndexed,
    skipModelIndex: nothingIndexed,
    retryModelIndex: nothingIndexed,
    rebuildModelIndex: nothingIndexed,
    releasePluginHolds: async () => {},
  };
}
