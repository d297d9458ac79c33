import type { IndexedModel } from '../../modelIndex/modelIndex';
import type { IndexStore } from '../../modelIndex/store/IndexStore';
import type { IndexReading } from '../tools/modelIndex/findModel';

/** Returns a model index for tests, in which all indexes are up to date. */
export function indexReading(store: IndexStore, models: () => readonly IndexedModel[]): IndexReading {
  const status = async (projectId: string) => ({
    projectId,
    folder: '',
    models: [],
    blocking: false,
    plugins: [],
  });
  return {
    status,
    index: status,
    addProjectModels: status,
    indexedModels: models,
    findModels: async () => models().map(({ path }) => path),
    projectIndexingOff: async () => false,
    ensureFresh: async (_id, model) => ({ model, revision: 'r1', fresh: true, live: true, pending: [] }),
    query: (file, query) => store.query(file, query),
  };
}
