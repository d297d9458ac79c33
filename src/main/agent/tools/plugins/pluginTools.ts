import type { CadPlugins } from '../../../plugins';
import type { FunctionTool } from '../tool';
import { optionalStringArg } from '../toolArguments';
import { type Described, describeArchicad, describeRevit, describeRhino } from './describePlugins';

type Work = 'status' | 'install';

const PLUGINS: Readonly<Record<keyof CadPlugins, (plugins: CadPlugins, work: Work) => Promise<Described>>> = {
  archicad: async ({ archicad }, work) => describeArchicad(await archicad[work]()),
  revit: async ({ revit }, work) => describeRevit(await revit[work]()),
  rhino: async ({ rhino }, work) => describeRhino(await rhino[work]()),
};

/** Creates a tool that returns the status of a plug-in or installs it. */
const pluginTool =
  (work: Work): FunctionTool =>
  async (args, _call, services) => {
    const name = optionalStringArg(args, 'plugin')?.trim().toLowerCase() ?? '';
    const plugin = Object.entries(PLUGINS).find(([known]) => known === name);
    if (!plugin) {
      return { output: { error: `Unknown plugin ${name || '<empty>'}`, available: Object.keys(PLUGINS) } };
    }
    const status = await plugin[1](services.plugins, work);
    const already_enabled = work === 'status' && status.enabled && status.installed;
    return { output: { plugin: name, ...status, already_enabled } };
  };

export const pluginStatusTool = pluginTool('status');
export const installPluginTool = pluginTool('install');
