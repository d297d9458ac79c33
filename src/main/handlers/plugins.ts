import type { ArchicadAddonStatus } from '../../shared/records/cad';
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

  /** After a failure, how things stand and why nothing came of it. */
  const orPresent = async <Status extends object>(
    app: string,
    present: () => Promise<Status>,
    change: () => Promise<Status>,
  ): Promise<Status> => {
    try {
      return await change();
    } catch (error) {
      return { ...(await present()), error: messageOf(error, app) };
    }
  };

  return {
    PLUGINS_STATUS: async () => ({
      archicad: await archicadStatus(),
      revit: await revitStatus(),
      rhino: await rhinoStatus(),
    }),

    PLUGINS_SET_ARCHICAD: (_caller, enabled, options) =>
      orPresent('Archicad', archicadStatus, async () => {
        const resolveConflicts = options?.resolveConflicts === true;
        const status =
          enabled === true
            ? await core.services.enableArchicadAddon({ userData, resolveConflicts })
            : await core.services.disableArchicadAddon({ userData });
        // Before the switch is stored: a failure must leave it as it was.
        const loaded = await core.services.archicadAddonsLoaded();
        store('pluginsArchicad', status.enabled);
        return { ...status, loaded };
      }),

    PLUGINS_SET_REVIT: (_caller, enabled) =>
      orPresent('Revit', revitStatus, async () => {
        const status =
          enabled === true
            ? await core.services.enableRevitPlugin({ userData })
            : await core.services.disableRevitPlugin({ userData });
        store('pluginsRevit', status.enabled);
        return status;
      }),

    PLUGINS_SET_RHINO: (_caller, enabled) =>
      orPresent('Rhino', rhinoStatus, async () => {
        const status =
          enabled === true
            ? await core.services.installRhinoPlugin()
            : await core.services.removeRhinoPlugin();
        // Without a Rhino on this machine the installer answers instead of throwing.
        store('pluginsRhino', status.installed && enabled === true);
        return status;
      }),
  } satisfies HandlerGroup;
}

function messageOf(error: unknown, app: string): string {
  const message = error instanceof Error ? error.message : '';
  return message || `Could not update the ${app} plugin.`;
}
