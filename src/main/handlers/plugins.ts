import type { ArchicadAddonStatus, RevitPluginStatus, RhinoPluginStatus } from '../../shared/records/cad';
import type { Core } from '../core';
import type { HandlerGroup } from './handler';

type PluginKey = 'pluginsArchicad' | 'pluginsRevit' | 'pluginsRhino';

export function pluginHandlers(core: Core) {
  const userData = core.shell.app.folders.userData;
  const isEnabled = (key: PluginKey) => core.settings.getSetting(key) === true;

  const store = (key: PluginKey, enabled: boolean) => {
    core.settings.setSetting(key, enabled);
    if (!enabled) return;
    core.services.releasePluginHolds().catch((error: unknown) => {
      console.warn('[models] models that waited for a plugin could not go on:', error);
    });
  };

  const archicadStatus = async (): Promise<ArchicadAddonStatus> => ({
    ...core.services.archicadAddonStatus(userData, isEnabled('pluginsArchicad')),
    loaded: await core.services.archicadAddonsLoaded(),
  });
  const revitStatus = () => core.services.readRevitPluginStatus(userData, isEnabled('pluginsRevit'));
  const rhinoStatus = () => core.services.rhinoPluginStatus(isEnabled('pluginsRhino'));

  return {
    PLUGINS_STATUS: async () => ({
      archicad: await archicadStatus(),
      revit: await revitStatus(),
      rhino: await rhinoStatus(),
    }),

    PLUGINS_SET_ARCHICAD: async (_caller, enabled, options): Promise<ArchicadAddonStatus> => {
      try {
        const resolveConflicts = options?.resolveConflicts === true;
        const status =
          enabled === true
            ? await core.services.enableArchicadAddon({ userData, resolveConflicts })
            : await core.services.disableArchicadAddon({ userData });
        // Before the switch is stored: a failure must leave it as it was.
        const loaded = await core.services.archicadAddonsLoaded();
        store('pluginsArchicad', status.enabled);
        return { ...status, loaded };
      } catch (error) {
        return { ...(await archicadStatus()), error: messageOf(error, 'Archicad') };
      }
    },

    PLUGINS_SET_REVIT: async (_caller, enabled): Promise<RevitPluginStatus> => {
      try {
        const status =
          enabled === true
            ? await core.services.enableRevitPlugin({ userData })
            : await core.services.disableRevitPlugin({ userData });
        store('pluginsRevit', status.enabled);
        return status;
      } catch (error) {
        return { ...(await revitStatus()), error: messageOf(error, 'Revit') };
      }
    },

    PLUGINS_SET_RHINO: async (_caller, enabled): Promise<RhinoPluginStatus> => {
      try {
        const status =
          enabled === true
            ? await core.services.installRhinoPlugin()
            : await core.services.removeRhinoPlugin();
        // Without a Rhino on this machine the installer answers instead of throwing.
        store('pluginsRhino', status.installed && enabled === true);
        return status;
      } catch (error) {
        return { ...(await rhinoStatus()), error: messageOf(error, 'Rhino') };
      }
    },
  } satisfies HandlerGroup;
}

function messageOf(error: unknown, app: string): string {
  const message = error instanceof Error ? error.message : '';
  return message || `Could not update the ${app} plugin.`;
}
