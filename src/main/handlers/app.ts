import { hostname } from 'node:os';
import { expandHome } from '../../shell/expandHome';
import type { Core } from '../core';
import { openPath } from '../files/openPath';
import { textOf } from './arguments';
import type { HandlerGroup } from './handler';

const OPENABLE_ADDRESS = /^(https?:\/\/|mailto:)/i;

export function appHandlers(core: Core) {
  const { app, displays, system } = core.shell;
  return {
    APP_INFO: () => ({
      machine_id: core.settings.getMachineId(),
      hostname: hostname(),
      platform: core.platform,
      arch: process.arch,
      app_version: app.version,
      runtime_version: app.runtimeVersion,
      home_dir: core.home,
      is_packaged: app.packaged,
    }),

    APP_DISPLAY: () => {
      const { bounds, scale } = displays.primary;
      return { width: Math.round(bounds.width * scale), height: Math.round(bounds.height * scale), scale };
    },

    APP_OPEN_PATH: (_caller, path) => openPath(core, textOf(path)),

    APP_OPEN_EXTERNAL: async (_caller, url) => {
      const address = textOf(url);
      if (OPENABLE_ADDRESS.test(address)) await system.openAddress(address);
    },

    APP_SHOW_IN_FOLDER: (_caller, path) => system.showInFolder(expandHome(textOf(path), core.home)),

    NATIVE_STATUS: () => core.services.nativeModuleStatus(),
  } satisfies HandlerGroup;
}
