import { newArchicadNote } from '../../../../shared/cad/archicad/plugin';
import { pyRevitNote } from '../../../../shared/cad/revit/plugin';
import type {
  ArchicadAddonStatus,
  RevitPluginStatus,
  RhinoPluginStatus,
} from '../../../../shared/records/cad';

/** Description of a plug-in for the agent. */
export interface Described {
  readonly enabled: boolean;
  readonly installed: boolean;
  readonly [field: string]: unknown;
}

export function describeArchicad(status: ArchicadAddonStatus): Described {
  const { enabled, installed, version, copies, conflicts, shapely } = status;
  const listed = copies.filter(({ listedIn }) => listedIn !== null);
  const note = newArchicadNote(status);
  return {
    enabled,
    installed,
    version,
    library_path: status.libraryPath,
    copies: copies.map((copy) => ({
      archicad: copy.archicad,
      library_path: copy.libraryPath,
      add_on_path: copy.addOnPath,
      ...(copy.listedIn !== null && { add_on_list: copy.listedIn }),
      ...(copy.listWaiting && { waits_for_archicad_to_quit: true }),
    })),
    ...(listed.length > 0 && { add_on_list_note: addOnListNote(listed) }),
    ...(note && { archicads_note: note }),
    addon: {
      required: version,
      loaded: (status.loaded ?? []).map(({ archicad, version, ok }) => ({ archicad, version, ok })),
      conflicts,
    },
    ...(shapely && { shapely: { version: shapely.version, ...(shapely.error && { error: shapely.error }) } }),
    skills_updated: status.skillsUpdated,
  };
}

function addOnListNote(copies: ArchicadAddonStatus['copies']): string {
  const namesOf = (some: typeof copies) => some.map(({ archicad }) => `Archicad ${archicad}`).join(', ');
  const note = `This macOS account cannot write to the Add-Ons folder of ${namesOf(copies)} (it belongs to the account that installed Archicad), so Dolva added the plugin to that Archicad's own add-on list in this user's settings instead. No administrator or folder permission change is needed. Archicad loads it from library_path at its next start.`;
  const waiting = copies.filter(({ listWaiting }) => listWaiting);
  if (waiting.length === 0) return note;
  const are = waiting.length === 1 ? 'is' : 'are';
  return `${note} ${namesOf(waiting)} ${are} open: Archicad rewrites that list when it quits, so Dolva adds the entry once it has quit. The user quits it completely, then starts it again.`;
}

export function describeRevit(status: RevitPluginStatus): Described {
  const { enabled, installed, version, pyrevit, revits, routes, bridge, error } = status;
  const note = pyRevitNote(status);
  return {
    enabled,
    installed,
    version,
    library_path: status.libraryPath,
    extension_path: status.extensionPath,
    pyrevit: {
      installed: pyrevit.installed,
      version: pyrevit.version,
      cli: pyrevit.cli,
      installed_by: pyrevit.installedBy,
    },
    revits,
    ...(note && { revits_note: note }),
    routes,
    bridge,
    restart_required: status.restartRequired,
    skills_updated: status.skillsUpdated,
    ...(error && { error }),
  };
}

export function describeRhino(status: RhinoPluginStatus): Described {
  const { enabled, installed, bridge, error } = status;
  return {
    enabled,
    installed,
    bridge,
    version: status.installedVersion ?? status.version,
    package_path: status.packagePath,
    rhino_installed: status.rhino,
    restart_required: status.restartRequired,
    ...(error && { error }),
  };
}
