import { APP_PLUGINS, type IndexApp, type IndexPlugin } from '../schema';

const PLUGIN_LABELS: Readonly<Record<IndexPlugin, string>> = {
  archicad: "Dolva's Archicad plugin",
  revit: 'the Revit plugin',
};

export interface PluginFacts {
  readonly platform: NodeJS.Platform;
  /** Whether a plugin is installed, and switched on in the settings. */
  hasPlugin(plugin: IndexPlugin): Promise<boolean>;
}

/** Plugins that programs need before their models can be read. */
export interface IndexPlugins {
  installable(plugin: IndexPlugin): boolean;
  /** Returns null if no plugin is missing. */
  missingFor(app: IndexApp): Promise<IndexPlugin | null>;
  /** Returns the message that tells the user why a model is waiting. */
  holdMessage(plugin: IndexPlugin): string;
}

export function createIndexPlugins({ platform, hasPlugin }: PluginFacts): IndexPlugins {
  const installable = (plugin: IndexPlugin) =>
    platform === 'win32' || (platform === 'darwin' && plugin !== 'revit');

  return {
    installable,
    async missingFor(app) {
      const plugin = APP_PLUGINS[app];
      if (!plugin) return null;
      // If the check fails, the plugin counts as installed. If it isn't, the program refuses the connection
      // later.
      const isThere = installable(plugin) && (await hasPlugin(plugin).catch(() => true));
      return isThere ? null : plugin;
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
