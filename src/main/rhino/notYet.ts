import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { type Rhino, type RhinoFacts, rhinoHandlers } from './rhino';

const MESSAGE = 'The link to Rhino is not available yet.';
const OFFLINE = { status: 'offline', message: MESSAGE } as const;

/** Says of everything that it can't be had. */
export function createRhino(facts: RhinoFacts): Rhino {
  const rhino: Omit<Rhino, 'handlers'> = {
    plugin: {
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
      install: () => Promise.reject(new Error('The Rhino plugin is not available yet.')),
      remove: () => Promise.reject(new Error('The Rhino plugin is not available yet.')),
    },
    watch: async (path) => ({
      path,
      state: 'offline',
      message: MESSAGE,
      revision: null,
      agentBusy: false,
      port: null,
    }),
    unwatch: () => {},
    prepare3D: async (path) => ({
      status: 'failed',
      app: 'rhino',
      path,
      message: "Rhino models can't be read yet.",
    }),
    patch3D: async () => OFFLINE,
    readPackage: async () => ({ status: 'failed', message: "Rhino models can't be read yet." }),
    open: async () => ({
      status: 'failed',
      message: "Models can't be opened in Rhino from here yet.",
    }),
    read: async () => OFFLINE,
    ui: async () => OFFLINE,
    edit: async () => OFFLINE,
    ops: async () => OFFLINE,
    changes: async () => [],
    cacheFolderOf: (path) => {
      const digest = createHash('sha1').update(path.toLowerCase()).digest('hex');
      return join(facts.home, 'Dolva', 'models', `rhino-${digest}`);
    },
    stop: async () => {},
  };
  return { ...rhino, handlers: rhinoHandlers(rhino, facts) };
}
