import type { RevitPlugin } from '../parts';

export function createRevitPlugin(): RevitPlugin {
  const refuse = () => Promise.reject(new Error('The Revit plugin is not available yet.'));
  return {
    retirable: () => true,
    upgrade: async () => {},
    status: async (_userData, enabled) => ({
      enabled,
      installed: false,
      version: '',
      pyrevit: { installed: false, version: null, cli: null, installedBy: null },
      libraryPath: '',
      extensionPath: '',
      revits: [],
      routes: { host: null, port: null, enabled: false },
      bridge: null,
      restartRequired: false,
      skillsUpdated: false,
      error: null,
    }),
    enable: refuse,
    disable: refuse,
  };
}
