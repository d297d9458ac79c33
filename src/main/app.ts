import { hostname } from 'node:os';
import { cadFileType } from '../shared/cad/programs';
import { expandHome } from '../shell/expandHome';
import type { DesktopShell } from '../shell/shell';
import { textOf } from './handlers/arguments';
import type { HandlersOf } from './handlers/handler';
import { nativeModuleStatus } from './os/nativeModules';
import type { SettingsStore } from './settings';

const OPENABLE_ADDRESS = /^(https?:\/\/|mailto:)/i;

/** Gives pages information about the app, and lets them open files and addresses in other programs. */
export interface App {
  readonly handlers: HandlersOf<'app'>;
  /**
   * Opens a file in its default program. Returns an empty string, or the reason why the file could not be
   * opened.
   */
  openPath(path: string): Promise<string>;
}

export interface AppNeeds {
  readonly shell: Pick<DesktopShell, 'app' | 'displays' | 'system'>;
  readonly settings: Pick<SettingsStore, 'getMachineId'>;
  readonly platform: NodeJS.Platform;
  readonly home: string;
  /**
   * Problems with stored data that no window has shown yet. The first window that asks for them shows them.
   */
  readonly mishaps?: string[];
  readonly archicad: { showInArchicad(path: string): Promise<string | null> };
}

export function createApp({ shell, settings, platform, home, archicad, mishaps = [] }: AppNeeds): App {
  const { app, displays, system } = shell;

  const openPath = async (path: string): Promise<string> => {
    const file = expandHome(path, home);
    // The system would open the file in the newest Archicad, which may not be able to read the project.
    if (cadFileType(file)?.program === 'archicad') return (await archicad.showInArchicad(file)) ?? '';
    return system.openPath(file);
  };

  return {
    openPath,
    handlers: {
      APP_INFO: () => ({
        machine_id: settings.getMachineId(),
        hostname: hostname(),
        platform,
        arch: process.arch,
        app_version: app.version,
        runtime_version: app.runtimeVersion,
        home_dir: home,
        is_packaged: app.packaged,
      }),

      APP_MISHAPS: () => mishaps.splice(0),

      APP_DISPLAY: () => {
        const { bounds, scale } = displays.primary;
        return { width: Math.round(bounds.width * scale), height: Math.round(bounds.height * scale), scale };
      },

      APP_OPEN_PATH: (_caller, path) => openPath(textOf(path)),

      APP_OPEN_EXTERNAL: async (_caller, url) => {
        const address = textOf(url);
        if (OPENABLE_ADDRESS.test(address)) await system.openAddress(address);
      },

      APP_SHOW_IN_FOLDER: (_caller, path) => system.showInFolder(expandHome(textOf(path), home)),

      NATIVE_STATUS: () => nativeModuleStatus(),
    },
  };
}
