import type { RevitPlans } from '../parts';

const MESSAGE = 'Plans of Revit documents are not available yet.';

export function createRevitPlans(): RevitPlans {
  return {
    prepareRevitPlan: async (path) => ({ status: 'failed', app: 'revit', path, message: MESSAGE }),
    cancelRevitPrepare: () => {},
    currentRevitRevision: async () => null,
    patchRevitPlan: async () => null,
    syncRevitLevels: async () => null,
    readAddedRevitLevels: () => {},
    prepareRevitViewPlan: async () => ({ status: 'offline', message: MESSAGE }),
    patchRevitViewPlans: async () => [],
  };
}
