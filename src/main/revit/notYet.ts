import { type Revit, type RevitFacts, revitHandlers } from './revit';

const MESSAGE = 'The link to Revit is not available yet.';
const OFFLINE = { status: 'offline', message: MESSAGE } as const;
const REFUSED = { ok: false, code: 'offline', status: 0, message: MESSAGE } as const;

/** Says of everything that it can't be had. */
export function createRevit(facts: RevitFacts): Revit {
  const revit: Omit<Revit, 'handlers'> = {
    plugin: {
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
      enable: () => Promise.reject(new Error('The Revit plugin is not available yet.')),
      disable: () => Promise.reject(new Error('The Revit plugin is not available yet.')),
    },
    preparePlan: async (path) => ({ status: 'failed', app: 'revit', path, message: MESSAGE }),
    prepare3D: async (path) => ({ status: 'failed', app: 'revit', path, message: MESSAGE }),
    cancelPrepare: () => {},
    watch: async (path) => ({
      path,
      state: 'offline',
      message: MESSAGE,
      revision: null,
      agentBusy: false,
      port: null,
    }),
    unwatch: async () => {},
    patch3D: async () => OFFLINE,
    readViewPlan: async () => OFFLINE,
    instances: async () => [],
    findHolder: async () => null,
    syncLevels: async () => null,
    call: async () => REFUSED,
    edit: async () => OFFLINE,
    ui: async () => REFUSED,
    idsOf: () => [],
    liveState: () => null,
    changes: async () => [],
    stop: async () => {},
  };
  return { ...revit, handlers: revitHandlers(revit, facts) };
}
