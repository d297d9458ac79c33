/** Result of an installation, as texts for the user. */
export interface PluginInstallation {
  readonly error: string | null;
  readonly notices: readonly string[];
}

const HOSTS: Readonly<Record<string, string>> = { archicad: 'Archicad', revit: 'Revit', rhino: 'Rhino' };

/** Installs the plug-in that is needed to read the models of a program. */
export async function installPlugin(plugin: string): Promise<PluginInstallation> {
  try {
    switch (plugin) {
      case 'archicad':
        return await installArchicadPlugin();
      case 'rhino':
        return await installRhinoPlugin();
      default:
        return await installRevitPlugin();
    }
  } catch {
    return failed(`Could not install the ${HOSTS[plugin] ?? plugin} plugin.`);
  }
}

const failed = (error: string): PluginInstallation => ({ error, notices: [] });

async function installArchicadPlugin(): Promise<PluginInstallation> {
  const { error, conflicts, loaded, shapely } = await dolva.plugins.setArchicad(true);
  if (error) return failed(error);
  const notices: string[] = [];
  if (conflicts.length > 0) {
    notices.push(
      "Another Archicad plugin is still in Archicad's Add-Ons folder and cannot load beside Dolva's. Put it aside in Settings → Plugins.",
    );
  } else if (loaded?.some(({ ok }) => !ok)) {
    notices.push('Restart Archicad: it loads the new Archicad plugin when it starts.');
  }
  if (shapely?.error) notices.push(shapely.error);
  return { error: null, notices };
}

async function installRhinoPlugin(): Promise<PluginInstallation> {
  const { enabled, installed, error, restartRequired } = await dolva.plugins.setRhino(true);
  if (!enabled || !installed) return failed(error ?? 'Could not install the Rhino plugin.');
  const notices = restartRequired ? ['Restart Rhino: it loads the Dolva plugin when it starts.'] : [];
  return { error: null, notices };
}

async function installRevitPlugin(): Promise<PluginInstallation> {
  const { enabled, installed, error, restartRequired } = await dolva.plugins.setRevit(true);
  if (!enabled || !installed) return failed(error ?? 'Could not install the Revit plugin.');
  const notices = restartRequired ? ['Restart Revit: it loads the Dolva bridge when it starts.'] : [];
  return { error: null, notices: error ? [...notices, error] : notices };
}
