import { toast } from 'sonner';
import type { ArchicadAddonStatus, RevitPluginStatus, RhinoPluginStatus } from '../../../shared/records/cad';

/* Messages shown after a plugin was turned on or off. The core reports failures in the status. */

/** Display time in ms for errors of installers. They contain long instructions that are shown only once. */
const READING_MS = 20_000;
const showError = (error: string) => toast.error(error, { duration: READING_MS });

export function notifyArchicadPlugin({ enabled, copies, error, shapely }: ArchicadAddonStatus): void {
  if (error) {
    showError(error);
    return;
  }
  if (shapely?.error) toast.warning(shapely.error);
  const waiting = copies
    .filter(({ listWaiting }) => listWaiting)
    .map(({ archicad }) => `Archicad ${archicad}`);
  if (enabled && waiting.length > 0) {
    toast.message(
      `Quit ${waiting.join(' and ')}, then start it again: Dolva adds its plugin to Archicad's add-on list once it has quit.`,
    );
  }
}

/** `error` may also describe a partial failure. In this case, the plugin is enabled nevertheless. */
export function notifyRevitPlugin({ enabled, restartRequired, error }: RevitPluginStatus): void {
  if (error) showError(error);
  // Shown after the error, so that this message is on top.
  if (enabled && restartRequired) {
    toast.message('Restart Revit: it loads the Dolva bridge when it starts.');
  }
}

export function notifyRhinoPlugin({ enabled, restartRequired, error }: RhinoPluginStatus): void {
  if (error) showError(error);
  else if (enabled && restartRequired) {
    toast.message('Restart Rhino: it loads the Dolva plugin when it starts.');
  }
}
