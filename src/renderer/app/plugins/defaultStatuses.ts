import { REQUIRED_ARCHICAD_PLUGIN } from '../../../shared/cad/archicad/plugin';
import type { ArchicadAddonStatus, RevitPluginStatus, RhinoPluginStatus } from '../../../shared/records/cad';

/* Status of each plugin before the core has responded. */

export const defaultArchicadPluginStatus: ArchicadAddonStatus = {
  enabled: false,
  installed: false,
  version: REQUIRED_ARCHICAD_PLUGIN,
  libraryPath: '',
  copies: [],
  skillsUpdated: false,
  conflicts: [],
  tooNew: [],
  loaded: null,
  error: null,
};

export const defaultRevitPluginStatus: RevitPluginStatus = {
  enabled: false,
  installed: false,
  // Version of pyRevit that the core installs.
  version: '7.0.0.26278',
  pyrevit: { installed: false, version: null, cli: null, installedBy: null },
  libraryPath: '',
  extensionPath: '',
  revits: [],
  routes: { host: null, port: null, enabled: false },
  bridge: null,
  restartRequired: false,
  skillsUpdated: false,
  error: null,
};

export const defaultRhinoPluginStatus: RhinoPluginStatus = {
  enabled: false,
  installed: false,
  version: null,
  installedVersion: null,
  rhino: true,
  packagePath: '',
  restartRequired: false,
  bridge: { running: false, version: null, port: null },
};
