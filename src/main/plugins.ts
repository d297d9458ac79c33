import type { ArchicadAddonStatus, RevitPluginStatus, RhinoPluginStatus } from '../shared/records/cad';
import type { Core } from './core';
import type { ArchicadServices } from './services/archicad';
import type { ModelIndexServices } from './services/modelIndex';
import type { RevitServices } from './services/revit';
import type { RhinoServices } from './services/rhino';

/** What Dolva puts into a CAD program, with the user's switch for it. */
export interface Plugin<Status> {
  status(): Promise<Status>;
  /** Throws when it fails; the switch then stays as it was. */
  install(options?: { readonly resolveConflicts: boolean }): Promise<Status>;
  remove(): Promise<Status>;
}

export interface Plugins {
  readonly archicad: Plugin<ArchicadAddonStatus>;
  readonly revit: Plugin<RevitPluginStatus>;
  readonly rhino: Plugin<RhinoPluginStatus>;
}

type Switch = 'pluginsArchicad' | 'pluginsRevit' | 'pluginsRhino';

export interface PluginNeeds extends Pick<Core, 'settings' | 'shell'> {
  readonly services: ArchicadServices &
    RevitServices &
    RhinoServices &
    Pick<ModelIndexServices, 'releasePluginHolds'>;
}

export function createPlugins({ settings, services, shell }: PluginNeeds): Plugins {
  const { userData } = shell.app.folders;
  const isOn = (key: Switch) => settings.getSetting(key) === true;

  const store = (key: Switch, enabled: boolean) => {
    settings.setSetting(key, enabled);
    if (!enabled) return;
    services.releasePluginHolds().catch((error: unknown) => {
      console.warn('[models] models that waited for a plugin could not go on:', error);
    });
  };
  const keepArchicad = async (status: ArchicadAddonStatus): Promise<ArchicadAddonStatus> => {
    // Before the switch is stored: a failure must leave it as it was.
    const loaded = await services.archicadAddonsLoaded();
    store('pluginsArchicad', status.enabled);
    return { ...status, loaded };
  };
  const keepRevit = (status: RevitPluginStatus): RevitPluginStatus => {
    store('pluginsRevit', status.enabled);
    return status;
  };

  return {
    archicad: {
      status: async () => ({
        ...services.archicadAddonStatus(userData, isOn('pluginsArchicad')),
        loaded: await services.archicadAddonsLoaded(),
      }),
      install: async ({ resolveConflicts } = { resolveConflicts: false }) =>
        keepArchicad(await services.enableArchicadAddon({ userData, resolveConflicts })),
      remove: async () => keepArchicad(await services.disableArchicadAddon({ userData })),
    },
    revit: {
      status: () => services.readRevitPluginStatus(userData, isOn('pluginsRevit')),
      install: async () => keepRevit(await services.enableRevitPlugin({ userData })),
      remove: async () => keepRevit(await services.disableRevitPlugin({ userData })),
    },
    rhino: {
      status: () => services.rhinoPluginStatus(isOn('pluginsRhino')),
      async install() {
        const status = await services.installRhinoPlugin();
        // Without a Rhino on this machine the installer answers instead of throwing.
        store('pluginsRhino', status.installed);
        return status;
      },
      async remove() {
        const status = await services.removeRhinoPlugin();
        store('pluginsRhino', false);
        return status;
      },
    },
  };
}
