import type { Archicad } from '../../archicad/archicad';
import type { Revit } from '../../revit/revit';
import type { SettingsStore } from '../../settings';
import { APP_PLUGINS, type IndexApp, type IndexPlugin } from '../schema';

const PLUGIN_LABELS: Readonly<Record<IndexPlugin, string>> = {
  archicad: "Dolva's Archicad plugin",
  revit: 'the Revit plugin',
};

export interface PluginFacts {
  readonly platform: NodeJS.Platform;
  readonly userData: string;
  readonly settings: Pick<SettingsStore, 'getSetting'>;
  readonly archicad: Pick<Archicad, 'addon'>;
  readonly revit: Pick<Revit, 'plugin'>;
}

/** Plugins that programs need before their models can be read. */
export interface IndexPlugins {
  installable(plugin: IndexPlugin): boolean;
  /** Returns null if no plugin is missing. */
  missingFor(app: IndexApp): Promise<IndexPlugin | null>;
  /** Returns the message that tells the user why a model is waiting. */
  holdMessage(plugin: IndexPlugin): string;
}

export function createIndexPlugins(facts: PluginFacts): IndexPlugins {
  const { platform, userData, settings, archicad, revit } = facts;
  const installable = (plugin: IndexPlugin) =>
    platform === 'win32' || (platform === 'darwin' && plugin !== 'revit');

  const isThere = async (plugin: IndexPlugin): Promise<boolean> => {
    if (!installable(plugin)) return false;
    if (plugin === 'revit') {
      return (
        settings.getSetting('pluginsRevit') === true && (await revit.plugin.status(userData, true)).installed
      );
    }
    if (settings.getSetting('pluginsArchicad') !== true) return false;
    // Models can be read even if one of several versions of Archicad lacks the plugin.
    return (await archicad.addon.status(userData, true)).copies.length > 0;
  };

  return {
    installable,
    async missingFor(app) {
      const plugin = APP_PLUGINS[app];
      if (!plugin) return null;
      // If the check fails, the plugin counts as installed. If it isn't, the program refuses the connection
      // later.
      return (await isThere(plugin).catch(() => true)) ? null : plugin;
    },
    holdMessage(plugin) {
      if (installable(plugin)) {
        return `Needs ${PLUGIN_LABELS[plugin]}: install it in Settings → Plugins (or from the indexing screen).`;
      }
      if (plugin === 'revit') return 'Revit models are indexed on Windows only.';
      return 'This plugin cannot be installed on this computer.';
    },
  };
}
