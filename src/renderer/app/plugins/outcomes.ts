import { toast } from 'sonner';
import type { ArchicadAddonStatus, RevitPluginStatus, RhinoPluginStatus } from '../../../shared/records/cad';

/* What the user is told once a plugin was switched; the core answers its failures in the status. */

/** Installers tell at length what to do, and nothing shows it again. */
const READING_MS = 20_000;
const tellFailure = (error: string) => toast.error(error, { duration: READING_MS });

export function notifyArchicadPlugin({ enabled, copies, error, shapely }: ArchicadAddonStatus): void {
  if (error) {
    tellFailure(error);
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

/** Revit's `error` may also tell what only half succeeded: the plugin then is on nevertheless. */
export function notifyRevitPlugin({ enabled, restartRequired, error }: RevitPluginStatus): void {
  if (error) tellFailure(error);
  // Lies in front of the other for a moment.
  if (enabled && restartRequired) {
    toast.message('Restart Revit: it loads the Dolva bridge when it starts.');
  }
}

export function notifyRhinoPlugin({ enabled, restartRequired, error }: RhinoPluginStatus): void {
  if (error) tellFailure(error);
  else if (enabled && restartRequired) {
    toast.message('Restart Rhino: it loads the Dolva plugin when it starts.');
  }
}
