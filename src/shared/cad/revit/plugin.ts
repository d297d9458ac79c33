import type { RevitPluginStatus } from '../../records/cad';

/**
 * Returns a message for the user that names the installed Revits that don't load pyRevit, or null. A new Revit
 * usually needs a newer pyRevit.
 */
export function pyRevitNote({
  enabled,
  revits,
}: Pick<RevitPluginStatus, 'enabled' | 'revits'>): string | null {
  const names = revits.filter(({ attached }) => !attached).map(({ year }) => `Revit ${year}`);
  if (!enabled || names.length === 0) return null;
  return `pyRevit does not load in ${names.join(' and ')}, so Dolva cannot work there. The installed pyRevit may be too old: update pyRevit, then turn this plugin off and on again.`;
}
