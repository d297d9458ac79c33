import { toast } from 'sonner';
import type { ArchicadAddonStatus, RevitPluginStatus, RhinoPluginStatus } from '../../../shared/records/cad';

/* What the user is told once a plugin was switched; the core answers its failures in the status. */

export function tellOfArchicad({ enabled, copies, error, shapely }: ArchicadAddonStatus): void {
  if (error) {
    toast.error(error);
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

export function tellOfRevit({ error }: RevitPluginStatus): void {
  if (error) toast.error(error);
}

export function tellOfRhino({ enabled, restartRequired, error }: RhinoPluginStatus): void {
  if (error) toast.error(error);
  else if (enabled && restartRequired) {
    toast.message('Restart Rhino: it loads the Dolva plugin when it starts.');
  }
}
