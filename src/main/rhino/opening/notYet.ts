import type { RhinoOpener, RhinoPlugin } from '../parts';

export function createRhinoOpener(): RhinoOpener {
  return {
    openInRhino: async () => ({
      status: 'failed',
      message: "Models can't be opened in Rhino from here yet.",
    }),
    bringRhinoToFront: async () => {},
  };
}

export function createRhinoPlugin(): RhinoPlugin {
  const refuse = () => Promise.reject(new Error('The Rhino plugin is not available yet.'));
  return {
    upgrade: async () => {},
    status: async (enabled) => ({
      enabled,
      installed: false,
      version: null,
      installedVersion: null,
      rhino: false,
      packagePath: '',
      restartRequired: false,
      bridge: { running: false, version: null, port: null },
    }),
    install: refuse,
    remove: refuse,
    isRhinoInstalled: () => false,
    isRhinoPluginInstalled: async () => false,
  };
}
