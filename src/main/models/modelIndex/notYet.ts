import { join } from 'node:path';
import type { ModelIndexStatus } from '../../../shared/records/models';
import { type ModelIndex, modelIndexHandlers } from './modelIndex';

/** Finds no models, and says so. */
export function createModelIndex(home: string): ModelIndex {
  const nothingIndexed = async (projectId: string): Promise<ModelIndexStatus> => ({
    projectId,
    folder: join(home, 'Dolva', 'projects', String(projectId).replace(/[^A-Za-z0-9_-]/g, '_')),
    models: [],
    blocking: false,
    plugins: [],
  });
  const models: Omit<ModelIndex, 'handlers'> = {
    status: nothingIndexed,
    offer: async () => ({ indexing: false, declined: false, models: 0 }),
    decline: async () => {},
    index: nothingIndexed,
    skip: nothingIndexed,
    retry: nothingIndexed,
    rebuild: nothingIndexed,
    addProjectModels: nothingIndexed,
    indexedModels: () => [],
    projectIndexingOff: async () => true,
    ensureFresh: async (_projectId, path) => ({
      model: path,
      revision: null,
      fresh: false,
      live: false,
      pending: [],
    }),
    query: () => Promise.reject(new Error('index file not found')),
    meta: async () => ({}),
    noteModelChanged: () => {},
    releasePluginHolds: async () => {},
    stop: async () => {},
  };
  return { ...models, handlers: modelIndexHandlers(models) };
}
