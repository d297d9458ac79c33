import type { RhinoModels } from '../parts';

const MESSAGE = "Rhino models can't be read yet.";

export function createRhinoModels(): RhinoModels {
  return {
    prepareRhino3D: async (path) => ({ status: 'failed', app: 'rhino', path, message: MESSAGE }),
    readRhinoPackage: async () => ({ status: 'failed', message: MESSAGE }),
    noteRhino3DChanges: () => {},
    patchRhino3D: async () => ({ status: 'offline', message: MESSAGE }),
  };
}
