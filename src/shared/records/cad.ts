export interface ArchicadAddonStatus {
  readonly enabled: boolean;
  readonly installed: boolean;
  readonly version: string;
  readonly libraryPath: string;
  readonly copies: readonly {
    readonly archicad: number;
    readonly libraryPath: string;
    readonly addOnPath: string | null;
    readonly listedIn: string | null;
    readonly listWaiting: boolean;
  }[];
  readonly skillsUpdated: boolean;
  readonly conflicts: readonly { readonly archicad: number; readonly path: string }[];
  /** What the running Archicads have loaded; `ok` where it is the add-on that Dolva needs. */
  readonly loaded:
    | readonly {
        readonly archicad: number | null;
        readonly port: number;
        readonly version: string;
        readonly ok: boolean;
      }[]
    | null;
  readonly error: string | null;
  readonly shapely?: { readonly version: string | null; readonly error: string | null };
}

export interface RevitPluginStatus {
  readonly enabled: boolean;
  readonly installed: boolean;
  readonly version: string;
  readonly pyrevit: {
    readonly installed: boolean;
    readonly version: string | null;
    readonly cli: string | null;
    readonly installedBy: string | null;
  };
  readonly libraryPath: string;
  readonly extensionPath: string;
  /** The installed ones, the oldest first; `attached` when pyRevit loads with them. */
  readonly revits: readonly {
    readonly year: number;
    readonly path: string;
    readonly attached: boolean;
    readonly engine: string | null;
  }[];
  readonly routes: { readonly host: string | null; readonly port: number | null; readonly enabled: boolean };
  /** Null while no Revit answers. */
  readonly bridge: {
    readonly reachable: true;
    readonly session: string | null;
    readonly document: string | null;
    readonly port: number;
  } | null;
  readonly restartRequired: boolean;
  readonly skillsUpdated: boolean;
  readonly error: string | null;
}

export interface RhinoPluginStatus {
  readonly enabled: boolean;
  readonly installed: boolean;
  readonly version: string | null;
  readonly installedVersion: string | null;
  /** A Rhino 8 is on this computer. */
  readonly rhino: boolean;
  readonly packagePath: string;
  readonly restartRequired: boolean;
  readonly bridge: {
    readonly running: boolean;
    readonly version: string | null;
    readonly port: number | null;
  };
  readonly error?: string | null;
}

export interface PluginStatuses {
  readonly archicad: ArchicadAddonStatus;
  readonly revit: RevitPluginStatus;
  readonly rhino: RhinoPluginStatus;
}
