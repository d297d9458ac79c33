import type { RevitOpener, RevitPlugin } from '../parts';

const MESSAGE = 'Dolva can’t open Revit yet. Open the document there yourself.';

export function createRevitOpener(): RevitOpener {
  return {
    openRevitDocument: async (path) => ({
      ok: false,
      result: { status: 'failed', app: 'revit', path, message: MESSAGE },
    }),
    cancelRevitOpen: () => {},
    startRevit: async () => MESSAGE,
    isRevitRunning: async () => false,
  };
}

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
