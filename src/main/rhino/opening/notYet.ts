import type { RhinoOpener } from '../parts';

export function createRhinoOpener(): RhinoOpener {
  return {
    openInRhino: async () => ({
      status: 'failed',
      message: "Models can't be opened in Rhino from here yet.",
    }),
    bringRhinoToFront: async () => {},
  };
}
