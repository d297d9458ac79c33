import type { Core } from '../core';
import { createPlugins, type Plugin } from '../plugins';
import type { HandlerGroup } from './handler';

export function pluginHandlers(core: Core) {
  const { archicad, revit, rhino } = createPlugins(core);
  return {
    PLUGINS_STATUS: async () => ({
      archicad: await archicad.status(),
      revit: await revit.status(),
      rhino: await rhino.status(),
    }),
    PLUGINS_SET_ARCHICAD: (_caller, enabled, options) =>
      change('Archicad', archicad, enabled, options?.resolveConflicts === true),
    PLUGINS_SET_REVIT: (_caller, enabled) => change('Revit', revit, enabled),
    PLUGINS_SET_RHINO: (_caller, enabled) => change('Rhino', rhino, enabled),
  } satisfies HandlerGroup;
}

/** After a failure it answers how things stand, and why nothing came of it. */
async function change<Status extends object>(
  app: string,
  plugin: Plugin<Status>,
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
