import type { ArchicadAddonStatus, RevitPluginStatus, RhinoPluginStatus } from '../shared/records/cad';
import type { Archicad } from './archicad/archicad';
import type { Backend } from './backend';
import type { HandlersOf } from './handlers/handler';
import type { ModelIndex } from './modelIndex/modelIndex';
import type { IndexPlugin } from './modelIndex/schema';
import type { Revit } from './revit/revit';
import type { Rhino } from './rhino/rhino';
import type { SettingsStore } from './settings';

/** A plug-in that Dolva installs in a CAD program, with the setting that switches it on. */
export interface CadPlugin<Status> {
  status(): Promise<Status>;
  /** Installs the plug-in. Throws if that fails; the setting then stays unchanged. */
  install(options?: { readonly resolveConflicts: boolean }): Promise<Status>;
  remove(): Promise<Status>;
}

export interface CadPlugins {
  readonly archicad: CadPlugin<ArchicadAddonStatus>;
  readonly revit: CadPlugin<RevitPluginStatus>;
  readonly rhino: CadPlugin<RhinoPluginStatus>;
}

export interface Plugins extends CadPlugins {
  readonly handlers: HandlersOf<'plugins'>;
  /**
   * Updates the plug-ins that are switched on, in the background: a failure neither delays nor stops the
   * start. The Revit plug-in is updated after the user has signed in; `revitUpgraded` is called afterwards.
   */
  start(revitUpgraded: () => void): void;
  /** Whether the plug-in that a program's models need to be indexed is installed and switched on. */
  hasPlugin(plugin: IndexPlugin): Promise<boolean>;
}

type Switch = 'pluginsArchicad' | 'pluginsRevit' | 'pluginsRhino';

export interface PluginNeeds {
  readonly settings: Pick<SettingsStore, 'getSetting' | 'setSetting'>;
  readonly userData: string;
  readonly backend: Pick<Backend, 'onAccessToken'>;
  readonly archicad: Pick<Archicad, 'plugin'>;
  readonly revit: Pick<Revit, 'plugin'>;
  readonly rhino: Pick<Rhino, 'plugin'>;
  readonly modelIndex: Pick<ModelIndex, 'releasePluginHolds'>;
}

export function createPlugins(needs: PluginNeeds): Plugins {
  const { settings, userData, backend, modelIndex } = needs;
  const isOn = (key: Switch) => settings.getSetting(key) === true;

  const store = (key: Switch, enabled: boolean) => {
    settings.setSetting(key, enabled);
    if (!enabled) return;
    modelIndex.releasePluginHolds().catch((error: unknown) => {
      console.warn('[models] the models that waited for a plug-in could not be indexed:', error);
    });
  };
  const keepArchicad = async (status: ArchicadAddonStatus): Promise<ArchicadAddonStatus> => {
    // Called before the setting is stored, so that a failure leaves the setting unchanged.
    const loaded = await needs.archicad.plugin.loaded();
    store('pluginsArchicad', status.enabled);
    return { ...status, loaded };
  };
  const keepRevit = (status: RevitPluginStatus): RevitPluginStatus => {
    store('pluginsRevit', status.enabled);
    return status;
  };

  const archicad: CadPlugins['archicad'] = {
    status: async () => ({
      ...(await needs.archicad.plugin.status(userData, isOn('pluginsArchicad'))),
      loaded: await needs.archicad.plugin.loaded(),
    }),
    install: async ({ resolveConflicts } = { resolveConflicts: false }) =>
      keepArchicad(await needs.archicad.plugin.enable({ userData, resolveConflicts })),
    remove: async () => keepArchicad(await needs.archicad.plugin.disable({ userData })),
  };
  const revit: CadPlugins['revit'] = {
    status: () => needs.revit.plugin.status(userData, isOn('pluginsRevit')),
    install: async () => keepRevit(await needs.revit.plugin.enable({ userData })),
    remove: async () => keepRevit(await needs.revit.plugin.disable({ userData })),
  };
  const rhino: CadPlugins['rhino'] = {
    status: () => needs.rhino.plugin.status(isOn('pluginsRhino')),
    async install() {
      const status = await needs.rhino.plugin.install();
      // If Rhino isn't installed, the installer returns a status instead of throwing.
      store('pluginsRhino', status.installed);
      return status;
    },
    async remove() {
      const status = await needs.rhino.plugin.remove();
      store('pluginsRhino', false);
      return status;
    },
  };

  return {
    archicad,
    revit,
    rhino,
    async hasPlugin(plugin) {
      if (plugin === 'revit') return isOn('pluginsRevit') && (await revit.status()).installed;
      // Models can be read even if one of several versions of Archicad lacks the plug-in.
      return (
        isOn('pluginsArchicad') && (await needs.archicad.plugin.status(userData, true)).copies.length > 0
      );
    },
    start(revitUpgraded) {
      const failed = (area: string) => (error: unknown) => console.error(area, error);
      let revitUpgradeStarted = false;
      backend.onAccessToken((token) => {
        if (token === null || revitUpgradeStarted || !isOn('pluginsRevit')) return;
        revitUpgradeStarted = true;
        needs.revit.plugin.upgrade({ userData }).then(revitUpgraded).catch(failed('[revit] upgrade failed'));
      });
      if (isOn('pluginsArchicad')) {
        needs.archicad.plugin.upgrade({ userData }).catch(failed('[tapir] upgrade failed'));
      }
      if (isOn('pluginsRhino')) needs.rhino.plugin.upgrade().catch(failed('[rhino] upgrade failed'));
    },
    handlers: {
      PLUGINS_STATUS: async () => ({
        archicad: await archicad.status(),
        revit: await revit.status(),
        rhino: await rhino.status(),
      }),
      PLUGINS_SET_ARCHICAD: (_caller, enabled, options) =>
        change('Archicad', archicad, enabled, options?.resolveConflicts === true),
      PLUGINS_SET_REVIT: (_caller, enabled) => change('Revit', revit, enabled),
      PLUGINS_SET_RHINO: (_caller, enabled) => change('Rhino', rhino, enabled),
    },
  };
}

/** Installs or removes a plug-in. If that fails, returns the current status with an error message. */
async function change<Status extends object>(
  app: string,
  plugin: CadPlugin<Status>,
  enabled: boolean,
  resolveConflicts = false,
): Promise<Status> {
  try {
    return await (enabled === true ? plugin.install({ resolveConflicts }) : plugin.remove());
  } catch (error) {
    const message = error instanceof Error ? error.message : '';
    return { ...(await plugin.status()), error: message || `Could not update the ${app} plugin.` };
  }
}
