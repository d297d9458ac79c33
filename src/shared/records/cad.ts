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
  /** Installed versions of Archicad for which this release of Dolva has no add-on yet. */
  readonly tooNew: readonly number[];
  /** Add-ons loaded in the running Archicad instances. `ok` marks the version that Dolva needs. */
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
  /** Installed versions of Revit, oldest first. `attached` means that pyRevit loads with that version. */
  readonly revits: readonly {
    readonly year: number;
    readonly path: string;
    readonly attached: boolean;
    readonly engine: string | null;
  }[];
  readonly routes: { readonly host: string | null; readonly port: number | null; readonly enabled: boolean };
  /** Null while no Revit responds. */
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
  /** Whether Rhino 8 is installed on this computer. */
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
